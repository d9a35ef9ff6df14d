import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import { signoutProcess } from "@/services/session/signOut";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { askToSignOut } from "../dialogs/askToSignOut";
import { switchBackToPreviousAccount } from "../switch/switchBack";
import styles from "./PinPanel.module.css";

async function signOutOfSignIn(): Promise<void> {
  if (!(await askToSignOut("ARE_YOU_SURE_YOU_WANT_TO_SIGNOUT"))) return;
  globalState.isSwitchingAccount = false;
  await signoutProcess({ showLastUser: true });
}

export interface PinPanelBarProps {
  /** Shows the sign-out link, and is called by it. */
  signOut?: () => void;
  /** "init" has a sign-out link that asks and signs out by itself. */
  ScreenName?: "init";
  /** During an account switch, shows the way back to the account it began from. */
  switchBacktoPreviousAccount?: boolean;
}

/** The ways out of a PIN entry, in the top corners of the screen. */
export function PinPanelBar({
  signOut,
  ScreenName,
  switchBacktoPreviousAccount,
}: PinPanelBarProps) {
  const isInit = ScreenName === "init";
  const onSignOut = signOut ?? (isInit ? () => void signOutOfSignIn() : undefined);
  return (
    <>
      {!isInit && switchBacktoPreviousAccount && globalState.isSwitchingFrom && (
        <IconButton
          name="Back-01"
          size={30}
          label={translateText("BACK")}
          className={styles.back}
          onClick={() => inBackground("Going back", switchBackToPreviousAccount())}
        />
      )}
      {onSignOut && (
        <TextButton
          className={styles.signOut}
          data-testid="defaultPinInnerComponent_Text_1"
          onClick={onSignOut}
        >
          {translateText("SIGN_OUT")}
        </TextButton>
      )}
    </>
  );
}
