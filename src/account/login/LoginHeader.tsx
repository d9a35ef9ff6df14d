/*
 * Draws the header of the sign-in pages, where each optional button appears only if its callback
 * is given.
 */
import { translateText } from "@/core/texts";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import styles from "./login.module.css";

interface LoginHeaderProps {
  onBack?: () => void;
  /** Shows “Skip” on the right. */
  onSkip?: () => void;
  /** Shows the switch between Quon and login ID. */
  toggleLoginMethod?: () => void;
  /**
   * Chooses the words of the switch, which name the method that isn't in use. Without
   * `toggleLoginMethod` it changes nothing.
   */
  isLoginWithLoginId?: boolean;
  /**
   * Gives the wrapper its floating style. `Credentials` sets it on the PIN page but not on the
   * password page.
   */
  isFloating?: boolean;
}

export function LoginHeader(props: LoginHeaderProps) {
  return (
    <div
      className={props.isFloating ? styles.floating : undefined}
      data-testid="registerHeader_ImageBackground_1"
    >
      <SettingHeaderComponent hideBorder onBack={props.onBack}>
        {props.onSkip && <TextButton onClick={props.onSkip}>{translateText("SKIP")}</TextButton>}
        {props.toggleLoginMethod && (
          <TextButton
            className={styles.toggle}
            data-testid="registerHeader_Text_2"
            onClick={props.toggleLoginMethod}
          >
            {translateText(props.isLoginWithLoginId ? "OR_LOGIN_QUON11" : "OR_LOGIN_WITH_LOGINID")}
          </TextButton>
        )}
      </SettingHeaderComponent>
    </div>
  );
}
