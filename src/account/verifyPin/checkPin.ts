/** The PIN check that the server makes, and what follows from it in each of its two uses. */

import { requireCurrentUser } from "@/core/account";
import { isCodeOwed, openChats } from "@/core/appLock";
import { watchAccount, watchLeaving } from "@/core/async/lateReplies";
import { corvelService } from "@/core/corvel";
import { inBackground, tolerate } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { Screens } from "@/core/navigation";
import { prefs } from "@/core/prefs";
import { isInCall } from "@/core/state/calls";
import { isSocketConnected } from "@/core/state/socket";
import { translateText } from "@/core/texts";
import type { Typed } from "@/core/typed";
import { dbService } from "@/db";
import { realPinEntered } from "@/services/erasing/deadline";
import { requireErased } from "@/services/erasing/erase";
import { releaseHeldCall } from "@/services/lock/afterUnlock";
import { judgeAtServer } from "@/services/security/acceptedPin";
import { noteConcealingPin } from "@/services/security/concealment";
import {
  countGuess,
  forgiveGuesses,
  isPastGuessing,
  warnOfWrongPin,
} from "@/services/security/guesses";
import { type WrongAttemptInfo, wrongAttemptInfo } from "@/services/security/lockouts";
import { isDecoy } from "@/services/security/pinMeaning";
import { applyRversePin } from "@/services/security/reversePin";
import { verifySecurityPIN } from "@/services/security/verifyPin";
import { connectSwitchSocket } from "@/services/session/connect";
import { signOutForLockout } from "@/services/session/signOut";
import { createHash } from "@/wire/digest";
import { ExpectedError } from "@/wire/expected";
import { finishLogin, stopsForRestore } from "../login/flow/finishLogin";
import { serverLockoutText, signInFailureText } from "../login/flow/refusals";
import { endAccountSwitch } from "../switch/endAccountSwitch";
import { deleteAccount, finishAskedDeletion } from "./deleteAccount";

const SIGN_OUT_AT = 3;

export type PinPurpose = "signIn" | "deleteAccount";

export type PinVerdict =
  | { kind: "accepted" }
  | { kind: "refused"; text: string; warning?: WrongAttemptInfo }
  | { kind: "failed"; text: string };

async function countWrongPin(account: string): Promise<PinVerdict> {
  const { wrongCount } = await countGuess(account, "pin");
  if (wrongCount < SIGN_OUT_AT) {
    const { onScreenCount } = await warnOfWrongPin(account);
    // This check signs out one guess sooner than the lock.
    const warning = wrongAttemptInfo(onScreenCount + 1);
    return { kind: "refused", text: translateText("ALERT19"), warning };
  }
  endAccountSwitch();
  await signOutForLockout(account, { offersOthers: true });
  // Forgotten only now: the sign-out saves the record, and its password with it.
  await tolerate("Forgetting the password", dbService.updateRememberedAccountPassword(account));
  return { kind: "refused", text: translateText("SIGNED_OUT_FOR_WRONG_PINS") };
}

interface Verdict {
  isReversed: boolean;
  /** Whether the person has left the app since typing the PIN. Then the lock asks again. */
  hasLeft: () => boolean;
}

async function enterAccount(account: string, entry: Typed, verdict: Verdict): Promise<void> {
  const { isReversed, hasLeft } = verdict;
  globalState.isMovedForward = true;
  const target = isCodeOwed() ? Screens.twoFactorVerification : Screens.messages;
  await forgiveGuesses(account, "pin", entry);
  if (isReversed) {
    await noteConcealingPin(entry);
    await applyRversePin({ target, isReported: true });
    return endAccountSwitch();
  }

  await requireErased(account);
  if (!hasLeft()) openChats(account, entry);
  realPinEntered(account);
  if (target !== Screens.messages || !(await stopsForRestore("switch"))) {
    inBackground("Connecting", connectSwitchSocket({ userNumber: account }));
    await finishLogin(account, target);
  }
  releaseHeldCall();
}

async function check(entry: Typed, purpose: PinPurpose): Promise<PinVerdict> {
  if (purpose === "deleteAccount" && isInCall()) {
    return { kind: "refused", text: translateText("CANNOT_DELETE_ACCOUNT") };
  }
  const account = requireCurrentUser();
  const isSameAccount = watchAccount();
  const hasLeft = watchLeaving();
  // A closed account has no PIN left to check.
  if (purpose === "deleteAccount" && (await finishAskedDeletion(account))) {
    return { kind: "accepted" };
  }
  if (!isSameAccount()) throw new ExpectedError("The account changed during the check");
  // The phone was signed in before somebody chose a PIN there by a proof, and its decoy still opens.
  const user = corvelService.get();
  if (purpose === "signIn" && user.isPinUnconfirmed) {
    if (isDecoy(await createHash(entry), user)) {
      await verifySecurityPIN(entry);
      await forgiveGuesses(account, "pin", entry);
      return { kind: "accepted" };
    }
    if (await isPastGuessing(account, entry)) return countWrongPin(account);
  }
  const reply = await judgeAtServer(entry);
  if (reply.status === "error") {
    const lockout = serverLockoutText(reply.data);
    if (lockout) return { kind: "refused", text: lockout };
    return countWrongPin(account);
  }
  const { rpin } = reply.data;
  // A late verdict: the PIN was changed on another device since. It was right, and so no guess.
  if (globalState.isPinChanged) return { kind: "refused", text: translateText("ALERT19") };
  prefs.isPinVerificationNeeded.set(false);
  if (purpose === "signIn") {
    await enterAccount(account, entry, { isReversed: rpin, hasLeft });
  } else if (rpin) {
    // Whoever looks on mustn't learn that this isn't a PIN like any other wrong one.
    return countWrongPin(account);
  } else {
    // The deletion may fail, and the guesses before the right PIN would still count.
    void forgiveGuesses(account, "pin", entry);
    if (!isSocketConnected()) {
      return { kind: "failed", text: translateText("REQUIRES_INTERNET_CONNECTION") };
    }
    await deleteAccount();
  }
  return { kind: "accepted" };
}

/** Never rejects. */
export function checkPin(entry: Typed, purpose: PinPurpose): Promise<PinVerdict> {
  return check(entry, purpose).catch((error: unknown) => ({
    kind: "failed",
    text: signInFailureText(error),
  }));
}
