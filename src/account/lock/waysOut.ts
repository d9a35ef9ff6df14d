/** What leads away from a pad. It loads with the first tap, or behind the lock. */
import { globalState } from "@/core/globalState";
import { entriesJudged } from "@/services/lock/entries";
import { beginSignOut } from "@/services/session/signingOut";
import { signoutProcess } from "@/services/session/signOut";
import { askToSignOut } from "../dialogs/askToSignOut";

export { switchBackToPreviousAccount } from "../switch/switchBack";

/** Tells `onSure` once the person has said so. */
export async function signOutOfLock(onSure: () => void): Promise<void> {
  if (!(await askToSignOut("SIGN_OUT_ALERT_TEXT"))) return;
  onSure();
  const end = beginSignOut();
  // Only the account itself can tell its friends of a reverse PIN that was just typed.
  await entriesJudged();
  await signoutProcess();
  end();
}

export async function signOutOfSignIn(): Promise<void> {
  if (!(await askToSignOut("ARE_YOU_SURE_YOU_WANT_TO_SIGNOUT"))) return;
  globalState.isSwitchingAccount = false;
  await signoutProcess({ showLastUser: true, offersOthers: true });
}
