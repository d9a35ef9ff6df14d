import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import styles from "./PinPanel.module.css";

const waysOut = () => import("./waysOut");

async function goBack(): Promise<void> {
  await (await waysOut()).switchBackToPreviousAccount();
}

async function signOutOfSignIn(): Promise<void> {
  await (await waysOut()).signOutOfSignIn();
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
  const onSignOut =
    signOut ?? (isInit ? () => inBackground("Signing out", signOutOfSignIn()) : undefined);
  return (
    <>
      {!isInit && switchBacktoPreviousAccount && globalState.isSwitchingFrom && (
        <IconButton
          name="Back-01"
          size={30}
          label={translateText("BACK")}
          className={styles.back}
          onClick={() => inBackground("Going back", goBack())}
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
