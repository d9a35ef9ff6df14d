import { currentUserNumber } from "@/core/account";
import { alertService } from "@/core/alerts";
import { inBackground, tolerate } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { type TextKey, translateText } from "@/core/texts";
import { dbService } from "@/db";
import { takesLinkedAlong } from "@/services/session/devices";
import { signoutProcess } from "@/services/session/signOut";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { TextButton } from "@/ui/kit/buttons/TextButton";
import { isHeldByCall } from "../dialogs/heldByCall";
import { switchBackToPreviousAccount } from "../switch/switchBack";
import styles from "./PinPanel.module.css";

/** A linked device keeps nothing, and needs the phone to come back. */
export const isLinkedHere = () => prefs.IS_LINKED_DEVICE.of(currentUserNumber()).get();

/** Whether signing out here costs the account's linked devices their chats. */
export async function takesDevicesAlong(): Promise<boolean> {
  if (!takesLinkedAlong()) return false;
  const devices = await tolerate("Reading the devices", dbService.getUserDeviceInfo(), []);
  return devices.some(({ isPrimary }) => !isPrimary);
}

async function wordsOf(question: TextKey): Promise<string> {
  if (isLinkedHere()) return translateText("LEAVE_LINKED_DEVICE_QUESTION");
  const words = translateText(question);
  if (!(await takesDevicesAlong())) return words;
  return `${words}\n\n${translateText("LINK_DEVICE_LEARN_MORE_DESC_04")}`;
}

export async function askToSignOut(question: TextKey): Promise<boolean> {
  if (isHeldByCall("CANT_SIGNOUT_DURING_CALL")) return false;
  const isSure = await alertService.ask({
    title: "Yarvo",
    message: await wordsOf(question),
    confirmText: translateText("SIGN_OUT"),
    style: "destructive",
  });
  // A call may have come while the question was open.
  return isSure && !isHeldByCall("CANT_SIGNOUT_DURING_CALL");
}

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
