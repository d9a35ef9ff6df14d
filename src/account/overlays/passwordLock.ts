/** The password that an account can ask for after the PIN, at every start. */
import { alertFailure } from "@/api/tellFailure";
import { currentUserNumber } from "@/core/account";
import { plainAlerts } from "@/core/alerts";
import { settlePassword } from "@/core/appLock";
import { corvelService } from "@/core/corvel";
import { globalState } from "@/core/globalState";
import { translateText } from "@/core/texts";
import type { Typed } from "@/core/typed";
import { LOCKOUT_AT_ATTEMPT } from "@/db/accounts/wrongPinTimes";
import { lastProofGiven } from "@/services/erasing/deadline";
import { resumeAfterUnlock } from "@/services/lock/afterUnlock";
import { forgiveGuesses, judgeGuess, lockoutOf } from "@/services/security/guesses";
import { checkPassword } from "@/services/security/ownPin";
import { settleTypedPassword } from "@/services/security/secretChange";
import { signOutForLockout } from "@/services/session/signOut";
import { askToSignOut } from "../dialogs/askToSignOut";
import { recoverAtSignIn } from "../lock/waysOut";
import { endAccountSwitch } from "../switch/endAccountSwitch";

/**
 * The notice comes last, so it is shown once the sign-out is through and not over the account that
 * is being left.
 */
async function signOutLockedOut(account: string, notice: string): Promise<void> {
  endAccountSwitch();
  await signOutForLockout(account);
  plainAlerts.show(notice);
}

/** The guess that starts a lockout signs out, and the one before says so. */
async function refuse(account: string, wrongCount: number): Promise<void> {
  // Asked again after the count, since this very guess may have begun the lockout.
  const notice = await lockoutOf(account);
  if (notice) return signOutLockedOut(account, notice);
  const wrong = translateText("INVALID_PASSWORD");
  // Looks one attempt ahead: after three wrong guesses it checks entry 4, and if a lockout begins
  // there, the alert adds that one try is left.
  if (!LOCKOUT_AT_ATTEMPT[wrongCount + 1]) return plainAlerts.show(wrong);
  plainAlerts.show(`${wrong}\n\n${translateText("LAST_TRY_BEFORE_SIGN_OUT", 1)}`);
}

/**
 * Judges one guess for the account that was current when it was typed. Each long wait is followed
 * by a look at whether that account is still the current one, so that a guess never opens or
 * blames another.
 */
async function takeGuess(account: string, password: Typed): Promise<void> {
  // A lockout that already stands signs out before the password is looked at, so even the right
  // one doesn't help then.
  const notice = await lockoutOf(account);
  if (notice) return signOutLockedOut(account, notice);
  if (!(await settleTypedPassword(password)) || currentUserNumber() !== account) return;

  const { counted } = await judgeGuess(account, "password", async () =>
    (await checkPassword(password)) ? "right" : "wrong",
  );
  if (currentUserNumber() !== account) return;
  if (counted) return refuse(account, counted.wrongCount);

  // The count is cleared before the lock opens: should clearing fail, the error reaches
  // `verifyPassCode` and the app stays locked.
  await forgiveGuesses(account, "password", password);
  settlePassword(account, password);
  lastProofGiven();
  // With the PIN still to be typed, what waits for the unlock must go on waiting.
  if (!globalState.showedPinModal) resumeAfterUnlock();
}

/** Takes the password exactly as typed. Never rejects. */
export function verifyPassCode(password: Typed): Promise<void> {
  // The account is read here, before anything is awaited, and handed down as the one the guess
  // belongs to.
  return takeGuess(currentUserNumber(), password).catch((error: unknown) => {
    alertFailure("Taking the password", error, translateText("PASSWORD_NOT_CHECKED"));
  });
}

/** For who has forgotten it. */
export async function recoverPassword(): Promise<void> {
  // Read before the question, as the sign-in page needs the number of the account that was open
  // when recovery was chosen.
  const account = currentUserNumber();
  const user = corvelService.get();
  // At least one of the three recovery ways must be set up. Otherwise signing out would leave the
  // user with no way back in, so only an alert is shown.
  if (!(user.isRecoveryEmailAdded || user.isRecoverySQAdded || user.isRecoveryPPAdded)) {
    return plainAlerts.show(translateText("ALERT11"));
  }
  if (await askToSignOut("SIGN_OUT_FOR_PASSWORD")) await recoverAtSignIn(account);
}
