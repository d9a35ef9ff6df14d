/** What a typed PIN does, at the lock and wherever the open app asks for it. */

import { alertFailure } from "@/api/tellFailure";
import { currentUserNumber } from "@/core/account";
import { alertService, plainAlerts } from "@/core/alerts";
import { isConcealing, mayShowChats, openChats, setPinLockShown } from "@/core/appLock";
import { watchLeaving } from "@/core/async/lateReplies";
import { createKeyedQueue } from "@/core/async/serial";
import { corvelService } from "@/core/corvel";
import { inBackground, logFailure, tolerate, writeLogToFile } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { admitOwner } from "@/core/ownerHere";
import { prefs, secrets } from "@/core/prefs";
import { whenListReady, whenStartedUp } from "@/core/state/startedUp";
import { translateText } from "@/core/texts";
import type { Typed } from "@/core/typed";
import { noteWhileJudged } from "../erasing/cutShort";
import { realPinEntered } from "../erasing/deadline";
import { setDontAskChoice } from "../security/dontAsk";
import {
  beginWarningsAnew,
  type CountedGuess,
  countGuess,
  forgiveGuesses,
  lockoutOf,
  warnOfWrongPin,
} from "../security/guesses";
import { leadOn } from "../security/leadOn";
import type { WrongAttemptInfo } from "../security/lockouts";
import { isForServerToJudge } from "../security/ownPin";
import { hasConcealingPin, meaningOf } from "../security/pinMeaning";
import { closeSkipWindow, isUnlockWaived, openSkipWindow } from "../security/skipWindow";
import { isSigningOut } from "../session/signingOut";
import { loadOpening, whatFollows } from "./whatFollows";

/** With so many wrong attempts on record, the next one signs out. */
export const ATTEMPTS_BEFORE_SIGN_OUT = 3;
const isOneTooMany = (wrongCount: number) => wrongCount > ATTEMPTS_BEFORE_SIGN_OUT;

export interface EntryOutcome {
  isAccepted: boolean;
  /** For the warning line, after a wrong PIN. */
  wrongAttempt?: WrongAttemptInfo;
}

const REFUSED: EntryOutcome = { isAccepted: false };

const queue = createKeyedQueue();
/** One entry at a time, so that each is counted before the next is looked at. */
export const inLockTurn = <Result>(task: () => Promise<Result>) => queue("lock", task);

const noteLockout = (account: string) =>
  tolerate("Noting the lockout", prefs.LOCKOUT_OWED.of(account).save(true));

/** Without its remembered password the account can only come back by a full sign-in. */
async function signOutLockedOut(account: string, notice = ""): Promise<void> {
  await noteLockout(account);
  const { dbService, signOutForLockout } = await whatFollows();
  await tolerate("Forgetting the password", dbService.updateRememberedAccountPassword(account));
  const words = await signOutForLockout(account, notice);
  prefs.LOCKOUT_OWED.of(account).remove();
  if (words) plainAlerts.show(words);
}

/** The app may have been killed between a lockout's start and its sign-out, and the phone's clock set ahead since. */
export async function enforceLockout(account: string): Promise<boolean> {
  const notice = await lockoutOf(account);
  const isDue = notice || prefs.LOCKOUT_OWED.of(account).get();
  if (!isDue || currentUserNumber() !== account) return false;
  await signOutLockedOut(account, notice);
  return true;
}

async function refuseWrongPin(account: string, wrongCount: number): Promise<EntryOutcome> {
  const wrongAttempt = await warnOfWrongPin(account);
  if (currentUserNumber() !== account) return REFUSED;
  if (isOneTooMany(wrongCount)) await signOutLockedOut(account);
  else plainAlerts.show(translateText("ALERT19"));
  return { isAccepted: false, wrongAttempt };
}

interface Entry {
  pin: Typed;
  dontAsk: boolean;
  /** The app was left while the PIN was being checked: whoever comes back is asked anew. */
  isLeft: () => boolean;
}

function open(account: string, { pin, dontAsk, isLeft }: Entry, resume: () => void): EntryOutcome {
  if (isSigningOut() || currentUserNumber() !== account) return REFUSED;
  // The server has said meanwhile that this is no longer the account's PIN.
  if (globalState.isPinChanged) return REFUSED;
  setDontAskChoice(dontAsk);
  if (dontAsk) inBackground("Opening the skip window", openSkipWindow());
  // The lock may have gone up in spite of it.
  else if (isUnlockWaived()) inBackground("Closing the skip window", closeSkipWindow());
  if (isLeft() && !isUnlockWaived()) return REFUSED;
  openChats(account, pin);
  realPinEntered(account);
  resume();
  return { isAccepted: true };
}

async function unlock(account: string, entry: Entry): Promise<EntryOutcome> {
  const { resumeAfterUnlock } = await whatFollows();
  const outcome = open(account, entry, resumeAfterUnlock);
  // The next entry waits for it, and the chats needn't.
  await tolerate("Forgiving the wrong attempts", forgiveGuesses(account, "pin", entry.pin));
  return outcome;
}

/** The empty app is open. */
async function showEmptyApp(account: string, { isLeft }: Entry): Promise<EntryOutcome> {
  const { resumeAfterUnlock } = await whatFollows();
  if (isSigningOut() || currentUserNumber() !== account || isLeft()) return REFUSED;
  alertService.dismissAll();
  setPinLockShown(false);
  resumeAfterUnlock();
  return { isAccepted: true };
}

/** A guess that the server never judged, since the app was killed meanwhile, wasn't wrong. */
const countUnlessServerDoes = async (account: string) =>
  isForServerToJudge() ? undefined : countGuess(account, "pin");

/** The entry may be a new PIN whose answer was lost. False when that can't be judged, and the person has been told so. */
async function settleChange(account: string, pin: Typed): Promise<boolean> {
  const isChanging = Boolean(secrets.pendingSecret.of(account).get());
  return !isChanging || (await whatFollows()).settleTypedPin(pin);
}

/** Not if the app was locked again before the engines came: the next PIN does all that then. */
async function followOnceStarted(account: string): Promise<void> {
  await whenStartedUp();
  const { followRealPin, resumeAfterUnlock } = await loadOpening();
  await inLockTurn(async () => {
    if (currentUserNumber() !== account || !mayShowChats()) return;
    await followRealPin();
    resumeAfterUnlock();
  });
}

interface Ahead {
  outcome?: EntryOutcome;
  guess?: CountedGuess;
}

/**
 * While the app still starts, the real PIN opens the chat list ahead of the engines, which all else waits for. A wrong one
 * is on record by then, or whoever ends an app that doesn't open at once would have guessed for nothing.
 */
async function takeAhead(account: string, entry: Entry): Promise<Ahead> {
  const user = corvelService.get();
  if (hasConcealingPin(user) || isForServerToJudge() || !(await whenListReady())) return {};
  const isStillLocked = () => currentUserNumber() === account && globalState.showedPinModal;
  if (!isStillLocked()) return { outcome: REFUSED };
  const guess = await countGuess(account, "pin");
  const meaning = await meaningOf(entry.pin, user);
  if (meaning === "wrong") {
    // A list that doesn't open tells it, long before the start has come to the sign-out.
    if (isOneTooMany(guess.wrongCount)) await noteLockout(account);
    return { guess };
  }
  if (meaning !== "real" || !isStillLocked()) {
    await guess.takeBack();
    return {};
  }
  await leadOn(user);
  if (!isStillLocked()) {
    await guess.takeBack();
    return { outcome: REFUSED };
  }
  const outcome = open(account, entry, () =>
    inBackground("Following the PIN", followOnceStarted(account)),
  );
  await tolerate("Forgiving the wrong attempts", forgiveGuesses(account, "pin", entry.pin));
  return { outcome };
}

async function judgeOnceStarted(
  account: string,
  entry: Entry,
  { ahead, wasLocked }: { ahead: Ahead; wasLocked: boolean },
): Promise<EntryOutcome> {
  // Before the guess is counted: who closes an app that is slow to start hasn't guessed wrong.
  const { verifySecurityPIN } = await whatFollows();
  // A start that fails takes the lock away, and nothing is there yet that would lock the app again.
  const isLockGone = wasLocked && !globalState.showedPinModal;
  if (currentUserNumber() !== account || isLockGone) return REFUSED;
  writeLogToFile("Verifying security pin");
  const guess = ahead.guess ?? (await countUnlessServerDoes(account));
  const { code } = await verifySecurityPIN(entry.pin);
  if (code === "invalid_pin") {
    const { wrongCount } = guess ?? (await countGuess(account, "pin"));
    return refuseWrongPin(account, wrongCount);
  }
  // The phone had yet to hear of a new PIN, and took that for a wrong one.
  if (ahead.guess) prefs.LOCKOUT_OWED.of(account).remove();
  // That forgives this guess with all others, so the chats needn't wait until it is taken back.
  if (code === "move_forward") return unlock(account, entry);
  const outcome = code === "empty_app" ? await showEmptyApp(account, entry) : REFUSED;
  // Knowing a decoy PIN gives nobody more guesses at the real one.
  if (guess) await tolerate("Taking the attempt back", guess.takeBack());
  if (code === "empty_app") {
    await tolerate("Beginning the warnings anew", beginWarningsAnew(account));
  }
  return outcome;
}

/** Where the server judges, the phone can't tell. */
const isReverse = async (pin: Typed) =>
  !isForServerToJudge() && (await meaningOf(pin, corvelService.get())) === "reverse";

async function takeEntry(entry: Entry): Promise<EntryOutcome> {
  const account = currentUserNumber();
  const wasLocked = globalState.showedPinModal;
  if (!account || isSigningOut() || (await enforceLockout(account))) return REFUSED;
  if (!(await settleChange(account, entry.pin))) return REFUSED;
  const ahead = await takeAhead(account, entry);
  if (ahead.outcome) return ahead.outcome;
  const judge = () => judgeOnceStarted(account, entry, { ahead, wasLocked });
  return (await isReverse(entry.pin)) ? noteWhileJudged(account, judge) : judge();
}

/** Takes a complete entry. `dontAsk` opens the skip window if it is the real PIN. Never rejects. */
export function handlePinCallback(pin: Typed, dontAsk = false): Promise<EntryOutcome> {
  const hasLeft = watchLeaving();
  const wasLocked = globalState.showedPinModal;
  const entry = { pin, dontAsk, isLeft: hasLeft };
  return inLockTurn(() => takeEntry(entry)).catch((error: unknown) => {
    // A start that fails takes the lock away, and says so itself.
    if (wasLocked && !globalState.showedPinModal) logFailure("Taking the PIN", error);
    else alertFailure("Taking the PIN", error, translateText("PIN_NOT_CHECKED"));
    return REFUSED;
  });
}

/** Resolves once no entry is being judged. */
export const entriesJudged = () => inLockTurn(async () => {});

/** Without a `reason`, the account has been signed out for the wrong PIN, or the app was left. */
type Proof = { isRight: true } | { isRight: false; reason?: string };

async function judge(pin: Typed, hasLeft: () => boolean): Promise<Proof> {
  const account = currentUserNumber();
  if (await enforceLockout(account)) return { isRight: false };
  if (!isConcealing() && !(await settleChange(account, pin))) return { isRight: false };
  const { passesAsPin } = await whatFollows();
  const guess = await countUnlessServerDoes(account);
  if (await passesAsPin(pin)) {
    // A decoy forgives no guesses at the real PIN.
    const forgive = async () =>
      isConcealing() ? guess?.takeBack() : forgiveGuesses(account, "pin", pin);
    await tolerate("Forgiving the wrong attempts", forgive());
    if (hasLeft()) return { isRight: false };
    admitOwner(account, pin);
    return { isRight: true };
  }
  const { wrongCount } = guess ?? (await countGuess(account, "pin"));
  await warnOfWrongPin(account);
  if (!isOneTooMany(wrongCount)) return { isRight: false, reason: translateText("ALERT19") };
  await signOutLockedOut(account, await lockoutOf(account));
  return { isRight: false };
}

/**
 * For places in the open app that ask for the PIN: the right one admits its owner. A wrong guess there costs the same
 * as at the lock.
 */
export function provePin(pin: Typed): Promise<Proof> {
  const hasLeft = watchLeaving();
  return inLockTurn(() => judge(pin, hasLeft)).catch((error: unknown) => {
    logFailure("Checking the PIN", error);
    return { isRight: false, reason: translateText("PIN_NOT_CHECKED") };
  });
}
