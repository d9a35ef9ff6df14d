/** The password that an account can ask for after the PIN, at every start. */
import { alertFailure } from "@/api/tellFailure";
import { currentUserNumber } from "@/core/account";
import { plainAlerts } from "@/core/alerts";
import { settlePassword } from "@/core/appLock";
import { corvelService } from "@/core/corvel";
import { tolerate } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { translateText } from "@/core/texts";
import type { Typed } from "@/core/typed";
import { LOCKOUT_AT_ATTEMPT } from "@/db/accounts/wrongPinTimes";
import { resumeAfterUnlock } from "@/services/lock/afterUnlock";
import { countGuess, forgiveGuesses, lockoutOf } from "@/services/security/guesses";
import { checkPassword } from "@/services/security/ownPin";
import { signOutForLockout, signoutProcess } from "@/services/session/signOut";
import { askToSignOut } from "../dialogs/askToSignOut";
import { endAccountSwitch } from "../switch/endAccountSwitch";
import { openAccount } from "../switch/openAccount";

/** One ahead of the PIN's, so that the third wrong password starts a lockout. */
const FIRST_COUNT = 2;

async function signOutLockedOut(account: string, notice: string): Promise<void> {
  endAccountSwitch();
  plainAlerts.show(await signOutForLockout(account, notice));
}

/** During a lockout any entry signs out, and a linked device then keeps nothing: it says so before. */
async function refusalText(account: string, wrongCount: number): Promise<string> {
  const wrong = translateText("INVALID_PASSWORD");
  if (!prefs.IS_LINKED_DEVICE.of(account).get()) return wrong;
  const notice = await lockoutOf(account);
  if (!notice && !LOCKOUT_AT_ATTEMPT[wrongCount + 1]) return wrong;
  return `${notice || wrong}\n\n${translateText("LAST_TRY_BEFORE_UNLINKING", notice ? 0 : 1)}`;
}

async function takeGuess(account: string, password: Typed): Promise<void> {
  const notice = await lockoutOf(account);
  if (notice) return signOutLockedOut(account, notice);

  const { wrongCount } = await countGuess(account, "password", FIRST_COUNT);
  const isRight = await checkPassword(password);
  if (currentUserNumber() !== account) return;
  if (!isRight) return plainAlerts.show(await refusalText(account, wrongCount));

  await tolerate("Forgiving the wrong attempts", forgiveGuesses(account, "password", password));
  settlePassword(account, password);
  if (!globalState.showedPinModal) resumeAfterUnlock();
}

/** Takes the password exactly as typed. Never rejects. */
export function verifyPassCode(password: Typed): Promise<void> {
  return takeGuess(currentUserNumber(), password).catch((error: unknown) => {
    alertFailure("Taking the password", error, translateText("PASSWORD_NOT_CHECKED"));
  });
}

/** For who has forgotten it. The sign-in has every way to a new one, and this opens nothing. */
export async function recoverPassword(): Promise<void> {
  const account = currentUserNumber();
  const user = corvelService.get();
  if (!(user.isRecoveryEmailAdded || user.isRecoverySQAdded || user.isRecoveryPPAdded)) {
    return plainAlerts.show(translateText("ALERT11"));
  }
  if (!(await askToSignOut("SIGN_OUT_FOR_PASSWORD"))) return;
  await signoutProcess({ account, showLastUser: true });
  // With the stored password a quick login would lead back to this lock.
  openAccount({ userNumber: account });
}
