/** The PIN lock without its face: when it goes up, and what an entry does to it. */

import { alertFailure } from "@/api/tellFailure";
import { currentUserNumber } from "@/core/account";
import { alertService } from "@/core/alerts";
import { isConcealing, setPinLockShown } from "@/core/appLock";
import { createKeyedQueue } from "@/core/async/serial";
import { EListners } from "@/core/channels";
import { corvelService } from "@/core/corvel";
import { isSecondStepOwed } from "@/core/corvel/accountSettings";
import { inBackground, tolerate, writeLogToFile } from "@/core/debugLog";
import { subscribeTo } from "@/core/events";
import { globalState } from "@/core/globalState";
import { callState } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { device } from "@/device";
import { realPinEntered } from "../retention/deadline";
import { isSigningOut, signOutForLockout } from "../session/signOut";
import { resumeAfterUnlock } from "./afterUnlock";
import { countGuess } from "./guesses";
import { lockoutNotice, type WrongAttemptInfo, wrongAttemptInfo } from "./lockouts";
import { ownPin } from "./ownPin";
import { closeSkipWindow, isUnlockWaived, openSkipWindow } from "./skipWindow";
import { verifySecurityPIN } from "./verifyPin";

/** With so many wrong attempts on record, the next one signs out. */
const ATTEMPTS_BEFORE_SIGN_OUT = 3;

export interface EntryOutcome {
  isAccepted: boolean;
  /** For the warning line, after a wrong PIN. */
  wrongAttempt?: WrongAttemptInfo;
}

const REFUSED: EntryOutcome = { isAccepted: false };

// One entry at a time, so that each is counted before the next is looked at.
const inTurn = createKeyedQueue();

/** Without its remembered password the account can only come back by a full sign-in. */
async function signOutLockedOut(account: string, notice = ""): Promise<void> {
  await tolerate("Forgetting the password", dbService.updateRememberedAccountPassword(account));
  const words = await signOutForLockout(notice);
  if (words) alertService.show(words);
}

/** The app may have been killed between a lockout's start and its sign-out. */
async function enforceLockout(account: string): Promise<boolean> {
  const notice = lockoutNotice(await dbService.getLockedAccount(account));
  if (!notice || currentUserNumber() !== account) return false;
  await signOutLockedOut(account, notice);
  return true;
}

async function refuseWrongPin(account: string, wrongCount: number): Promise<EntryOutcome> {
  const row = await dbService.updateWrongPinCount(account);
  if (currentUserNumber() !== account) return REFUSED;
  // The record's next save writes its own counters over the row's.
  corvelService.merge({
    wrongCount: row?.wrongCount,
    onScreenCount: row?.onScreenCount,
  });

  const countBefore = wrongCount - 1;
  if (countBefore >= ATTEMPTS_BEFORE_SIGN_OUT) await signOutLockedOut(account);
  else alertService.show(translateText("ALERT19"));
  return { isAccepted: false, wrongAttempt: wrongAttemptInfo(countBefore) };
}

/** For a right PIN, and for a new one: the guesses before it were at another. */
export async function forgiveWrongAttempts(account: string): Promise<void> {
  corvelService.merge({ wrongCount: 0, onScreenCount: 0 });
  await dbService.resetWrongPinCount();
  // The same row counts wrong passwords, which a right PIN doesn't make up for.
  if (!globalState.isPassCodeSecurityVisible) await dbService.deleteLockedAccount(account);
}

async function unlock(account: string, dontAsk: boolean): Promise<EntryOutcome> {
  await tolerate("Forgiving the wrong attempts", forgiveWrongAttempts(account));
  if (isSigningOut() || currentUserNumber() !== account) return REFUSED;
  // Word came meanwhile that this is the account's PIN no longer.
  if (globalState.isPinChanged) return REFUSED;
  if (dontAsk && !isConcealing()) inBackground("Opening the skip window", openSkipWindow());
  // The app was left while the PIN was being checked: whoever comes back is asked anew.
  const isLeft = globalState.showedPinModal && device.appState.current() === "background";
  if (isLeft && !isUnlockWaived()) return REFUSED;

  setPinLockShown(false);
  resumeAfterUnlock();
  return { isAccepted: true };
}

async function takeEntry(pin: string, dontAsk: boolean, isGuess: boolean): Promise<EntryOutcome> {
  const account = currentUserNumber();
  if (!account || isSigningOut() || (await enforceLockout(account))) return REFUSED;
  writeLogToFile("Verifying security pin");
  const guess = isGuess ? await countGuess(account, 1) : undefined;
  const { code } = await verifySecurityPIN(pin);
  if (code === "invalid_pin") return guess ? refuseWrongPin(account, guess.wrongCount) : REFUSED;
  if (guess) await tolerate("Taking the attempt back", guess.takeBack());
  if (code === "undecided") return REFUSED;
  if (isGuess && !isConcealing()) realPinEntered(account);
  return unlock(account, dontAsk);
}

function takeInTurn(pin: string, dontAsk: boolean, isGuess: boolean): Promise<EntryOutcome> {
  return inTurn("lock", () => takeEntry(pin, dontAsk, isGuess)).catch((error: unknown) => {
    alertFailure("Taking the PIN", error, translateText("PIN_NOT_CHECKED"));
    return REFUSED;
  });
}

/** Takes a complete entry. `dontAsk` opens the skip window if it is the real PIN. Never rejects. */
export function handlePinCallback(pin: string, dontAsk = false): Promise<EntryOutcome> {
  return takeInTurn(pin, dontAsk, true);
}

function showLock(): void {
  const account = currentUserNumber();
  if (!account || globalState.showedPinModal) return;
  alertService.dismissAll();
  setPinLockShown(true);
  inBackground(
    "Looking for a lockout",
    inTurn("lock", () => enforceLockout(account)),
  );
  // Read while the PIN is typed, so that the chat list is there when the lock lifts.
  inBackground("Getting local conversations", dbService.getConversations(account));
}

/** Asks for the PIN whatever the skip window says, as for whoever can't pass another lock. */
export function demandPin(): void {
  inBackground("Closing the skip window", closeSkipWindow());
  showLock();
}

/** While the skip window is open, unlocks as if the account's PIN had been entered. */
export async function unlockIfWaived(): Promise<void> {
  if (!ownPin() || !isUnlockWaived()) return;
  const { isAccepted } = await takeInTurn(ownPin(), false, false);
  if (!isAccepted) showLock();
}

/** Puts the lock up before it returns, unless there is nothing to lock or the PIN may be skipped. */
export function checkSixDigit(): void {
  if (isSecondStepOwed(corvelService.get()) || !ownPin() || callState.get().isOnVideoCall) return;
  if (globalState.showedPinModal) return;

  writeLogToFile("Pin inactive");
  if (isUnlockWaived()) inBackground("Unlocking without the PIN", unlockIfWaived());
  else showLock();
}

/** Once, at start-up. */
export function listenForLockRequests(): void {
  subscribeTo(EListners.openSecurityPin, (hide) =>
    hide ? setPinLockShown(false) : checkSixDigit(),
  );
  subscribeTo(EListners.pinUpdatedFromVemmo, showLock);
}
