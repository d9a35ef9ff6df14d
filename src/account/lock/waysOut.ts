/** What leads away from a pad. It loads with the first tap, or behind the lock. */
import { apiService } from "@/api";
import { alertFailure } from "@/api/tellFailure";
import { currentUserNumber } from "@/core/account";
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import { withMainSpinner } from "@/services/device/spinner";
import { entriesJudged } from "@/services/lock/entries";
import { beginSignOut } from "@/services/session/signingOut";
import { type SignOutOptions, signoutProcess } from "@/services/session/signOut";
import { askToSignOut } from "../dialogs/askToSignOut";

export { switchBackToPreviousAccount } from "../switch/switchBack";

/** Nobody has proved anything here. */
async function signOutBehind(options?: SignOutOptions): Promise<void> {
  const end = beginSignOut();
  // Only the account itself can tell its friends of a reverse PIN that was just typed.
  await entriesJudged();
  await signoutProcess({ ...options, staysLinked: true });
  end();
}

/** Tells `onSure` once the person has said so. */
export async function signOutOfLock(onSure: () => void): Promise<void> {
  if (!(await askToSignOut("SIGN_OUT_ALERT_TEXT"))) return;
  onSure();
  await signOutBehind();
}

/**
 * For who has forgotten a secret. The sign-in has every way to a new one, and this opens nothing. Whoever leaves it to read
 * a mailed code finds the account at the start page, under the name and the three digits that the lock shows.
 */
export const recoverAtSignIn = (account: string): Promise<void> =>
  withMainSpinner(() => signOutBehind({ account, showLastUser: true, isForRecovery: true }));

/** An email wins only a new password, and the sign-in alone makes a new PIN of that. */
export async function recoverByEmail(): Promise<void> {
  const account = currentUserNumber();
  const button = translateText("FORGOT_PIN");
  if (!(await askToSignOut("EMAIL_HELPS_AT_LOGIN", button))) return;
  try {
    // The sign-in doesn't open without a line, and the start page names nobody.
    await withMainSpinner(apiService.findServer);
  } catch (error) {
    return alertFailure("Looking for the server", error);
  }
  await recoverAtSignIn(account);
}

export async function signOutOfSignIn(): Promise<void> {
  if (!(await askToSignOut("ARE_YOU_SURE_YOU_WANT_TO_SIGNOUT"))) return;
  globalState.isSwitchingAccount = false;
  await signoutProcess({ showLastUser: true, offersOthers: true, staysLinked: true });
}
