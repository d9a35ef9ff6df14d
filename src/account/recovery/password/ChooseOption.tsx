/*
 * Two plain pages of the recovery. ChooseOption reports what was forgotten through onChoose and
 * leaves the change of page to its parent, while EmailOption shows TouchIDLogin in its recovery
 * form.
 */
import { translateText } from "@/core/texts";
import { ScrollArea } from "@/ui/kit/frame/Screen";
import { Block, SettingListItem } from "@/ui/kit/rows/SettingListItem";
import styles from "../../login/login.module.css";
import { TouchIDLogin } from "../../login/TouchIDLogin";
import { QuestionPicture } from "../../widgets/QuestionPicture";
import recoveryStyles from "../recovery.module.css";

interface ChoiceProps {
  /**
   * In ForgotPassword "number" leads to EmailOption, and "password" leads to EnterNumber, although
   * that page is itself named "number" there.
   */
  onChoose: (forgotten: "number" | "password") => void;
}

export function ChooseOption({ onChoose }: ChoiceProps) {
  return (
    <ScrollArea className={styles.page}>
      <QuestionPicture icon="AccountRecovery" />
      <h1>{translateText("PLEASE_SELECT_AN_OPTION")}</h1>
      <p className={styles.explanation}>{translateText("RECOVER_YOUR_YARVO_NUMBER_OR_PASSWORD")}</p>
      <Block className={recoveryStyles.options}>
        <SettingListItem
          iconName="Keypad"
          text={translateText("RECOVER_YOUR_YARVO_NUMBER")}
          onClick={() => onChoose("number")}
        />
        <SettingListItem
          iconName="ChangePassword"
          text={translateText("RESET_PASSWORD")}
          onClick={() => onChoose("password")}
        />
      </Block>
    </ScrollArea>
  );
}

/** Finds a forgotten Quon among those that this phone remembers. */
export function EmailOption() {
  // Takes no callback, so ForgotPassword hears nothing from this page: what follows a choice is up
  // to TouchIDLogin.
  return (
    <ScrollArea className={styles.page}>
      <QuestionPicture icon="AccountRecovery" />
      <h1>{translateText("RECOVER_YOUR_YARVO_ACCOUNT")}</h1>
      <div className={recoveryStyles.options}>
        <TouchIDLogin isForRecoveryScreen />
      </div>
    </ScrollArea>
  );
}
