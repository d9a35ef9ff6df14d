/** What a typed PIN does, at the lock and wherever the open app asks for it. */

import { alertFailure } from "@/api/tellFailure";
import { currentUserNumber } from "@/core/account";
import { alertService, plainAlerts } from "@/core/alerts";
import {
  isConcealing,
  isDecoyOpen,
  isUnderDecoy,
  mayShowChats,
  openChats,
  setPinLockShown,
} from "@/core/appLock";
import { watchLeaving } from "@/core/async/lateReplies";
import { createKeyedQueue } from "@/core/async/serial";
import { corvelService } from "@/core/corvel";
import { inBackground, logFailure, tolerate, writeLogToFile } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { admitOwner } from "@/core/ownerHere";
import { prefs, secrets } from "@/core/prefs";
import { whenListReady, whenStartedUp } from "@/core/state/startedUp";
import { translateText } from "@/core/texts";
import { isClockCertainWithin } from "@/core/time/serverClock";
import type { Typed } from "@/core/typed";
import { forgetTypedOnceDone } from "../erasing/cutShort";
import { realPinEntered } from "../erasing/deadline";
import { isOwnersWish, setDontAskChoice } from "../security/dontAsk";
import {
  type CountedGuess,
  countGuess,
  forgiveGuesses,
  isPastGuessing,
  type JudgedGuess,
  judgeGuess,
  lockoutOf,
  warnOfWrongPin,
} from "../security/guesses";
import { leadOn } from "../security/leadOn";
import type { WrongAttemptInfo } from "../security/lockouts";
import { isForServerToJudge } from "../security/ownPin";
import { hasConcealingPin, isBeingChosen, meaningOf } from "../security/pinMeaning";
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
const WRONG = { code: "invalid_pin" } as const;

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
  await signOutForLockout(account);
  prefs.LOCKOUT_OWED.of(account).remove();
  if (notice) plainAlerts.show(notice);
}

/** The app may have been killed between a lockout's start and its sign-out, and the phone's clock set ahead since. */
export async function enforceLockout(account: string, latest?: CountedGuess): Promise<boolean> {
  const notice = await lockoutOf(account, latest);
  const isDue = notice || prefs.LOCKOUT_OWED.of(account).get();
  if (!isDue || currentUserNumber() !== account) return false;
  await signOutLockedOut(account, notice);
  return true;
}

interface Entry {
  pin: Typed;
  dontAsk: boolean;
  /** The app was left while the PIN was being checked: whoever comes back is asked anew. */
  isLeft: () => boolean;
}

/** False if the app was left meanwhile, and whoever comes back is to be asked. */
function mayLift(dontAsk: boolean, isLeft: Entry["isLeft"]): boolean {
  setDontAskChoice(dontAsk);
  if (dontAsk) inBackground("Opening the skip window", openSkipWindow());
  // The lock may have gone up in spite of it.
  else if (isUnlockWaived()) inBackground("Closing the skip window", closeSkipWindow());
  return !isLeft() || isUnlockWaived();
}

function open(account: string, { pin, dontAsk, isLeft }: Entry, resume: () => void): EntryOutcome {
  if (isSigningOut() || currentUserNumber() !== account) return REFUSED;
  // The server has said meanwhile that this is no longer the account's PIN.
  if (globalState.isPinChanged) return REFUSED;
  if (!mayLift(isOwnersWish(dontAsk), isLeft)) return REFUSED;
  openChats(account, pin);
  realPinEntered(account);
  resume();
  return { isAccepted: true };
}

async function unlock(account: string, entry: Entry): Promise<EntryOutcome> {
  const { resumeAfterUnlock } = await whatFollows();
  const outcome = open(account, entry, resumeAfterUnlock);
  // The next entry waits for it, and the chats needn't.
  await forgiveGuesses(account, "pin", entry.pin);
  return outcome;
}

/** The empty app is open. */
async function showEmptyApp(account: string, { dontAsk, isLeft }: Entry): Promise<EntryOutcome> {
  const { resumeAfterUnlock } = await whatFollows();
  if (isSigningOut() || currentUserNumber() !== account) return REFUSED;
  // After a reverse PIN the lock is always back: the next start has to tell others of it.
  if (isUnderDecoy() ? !mayLift(dontAsk, isLeft) : isLeft()) return REFUSED;
  alertService.dismissAll();
  setPinLockShown(false);
  resumeAfterUnlock();
  return { isAccepted: true };
}

/** Where the server judges, the phone can't tell. Nor can it for the new PIN of a change that was interrupted. */
async function judgeHere<Verdict extends string>(
  account: string,
  pin: Typed,
  judge: () => Promise<Verdict>,
) {
  if (isForServerToJudge()) return undefined;
  return judgeGuess(account, "pin", async () => {
    const verdict = await judge();
    return verdict === "wrong" && (await isBeingChosen(pin, account)) ? "undecided" : verdict;
  });
}

interface JudgedEntry extends JudgedGuess<string> {
  /** It counts as wrong, whatever it is, and the server doesn't hear of it. */
  isUnjudged?: boolean;
}

async function judgeEntry(account: string, pin: Typed): Promise<JudgedEntry | undefined> {
  if (await isPastGuessing(account, pin)) {
    return { verdict: "wrong", counted: await countGuess(account, "pin"), isUnjudged: true };
  }
  return judgeHere(account, pin, () => meaningOf(pin, corvelService.get()));
}

const isChangeOpen = (account: string) => Boolean(secrets.pendingSecret.of(account).get());

/** The entry may be a new PIN whose answer was lost. False when that can't be judged, and the person has been told so. */
async function settleChange(account: string, pin: Typed): Promise<boolean> {
  return !isChangeOpen(account) || (await whatFollows()).settleTypedPin(pin);
}

/** Not if the app was locked again before the engines came: the next PIN does all that then. */
export async function followOnceStarted(account: string): Promise<void> {
  await whenStartedUp();
  const { clearShownContent, followRealPin, resumeAfterUnlock } = await loadOpening();
  await inLockTurn(async () => {
    if (currentUserNumber() !== account) return;
    if (mayShowChats()) await followRealPin();
    else if (isDecoyOpen()) clearShownContent();
    else return;
    resumeAfterUnlock();
  });
}

/** While the app still starts, the real PIN opens the chat list ahead of the engines, which all else waits for. */
async function openAhead(account: string, entry: Entry): Promise<EntryOutcome | undefined> {
  const user = corvelService.get();
  if (hasConcealingPin(user) || !(await whenListReady())) return undefined;
  const isStillLocked = () => currentUserNumber() === account && globalState.showedPinModal;
  if (!isStillLocked()) return REFUSED;
  // Another PIN may hold by now.
  if (isForServerToJudge() || (await meaningOf(entry.pin, corvelService.get())) !== "real") {
    return undefined;
  }
  await leadOn(user);
  if (!isStillLocked()) return REFUSED;
  const outcome = open(account, entry, () =>
    inBackground("Following the PIN", followOnceStarted(account)),
  );
  await forgiveGuesses(account, "pin", entry.pin);
  return outcome;
}

/** A phone that has just been started hears the time within that. Later, its owner may have put it down. */
const TIME_TOLD_WITHIN_MS = 5000;
let latestEntry: Entry | undefined;

async function isTimeToldSoon(): Promise<boolean> {
  const askedAt = Date.now();
  const isTold = await isClockCertainWithin(TIME_TOLD_WITHIN_MS);
  // A computer may have slept meanwhile, and anybody may have woken it.
  return isTold && Date.now() - askedAt <= TIME_TOLD_WITHIN_MS;
}

/**
 * Only the server can tell that a day has gone by since the wrong PINs that a decoy has hidden. If it does so right after a PIN
 * was refused for them, that counts after all, unless it is wrong. Call it in the lock's turn.
 */
async function judgeAnew(account: string, entry: Entry): Promise<EntryOutcome | undefined> {
  const isStillAsked = entry === latestEntry && globalState.showedPinModal && !entry.isLeft();
  if (!isStillAsked || currentUserNumber() !== account) return undefined;
  if (isForServerToJudge() || (await isPastGuessing(account, entry.pin))) return undefined;
  if ((await meaningOf(entry.pin, corvelService.get())) === "wrong") return undefined;
  // It was counted, and may have been one too many.
  await forgiveGuesses(account, "pin", entry.pin);
  return takeEntry(entry);
}

async function reconsider(account: string, entry: Entry): Promise<void> {
  if (await isTimeToldSoon()) await inLockTurn(() => judgeAnew(account, entry));
}

/** It goes the same way whatever was typed before, or it would tell that a decoy has hidden something. */
async function refuseWrongPin(
  account: string,
  entry: Entry,
  wrongCount: number,
): Promise<EntryOutcome> {
  const wrongAttempt = await warnOfWrongPin(account);
  if (currentUserNumber() !== account) return REFUSED;
  if (!isOneTooMany(wrongCount)) {
    inBackground("Reconsidering a PIN", reconsider(account, entry));
    return { isAccepted: false, wrongAttempt };
  }
  // The sign-out alone waits for the time, and ending the app meanwhile saves nobody from it.
  await noteLockout(account);
  const outcome = (await isTimeToldSoon()) && (await judgeAnew(account, entry));
  if (outcome) return outcome;
  if (currentUserNumber() === account) await signOutLockedOut(account);
  return REFUSED;
}

/** What else a wrong PIN does, unless another entry has followed it, which does so itself. */
async function followWrongPin(entry: Entry): Promise<void> {
  await whenStartedUp();
  const { tellServerOfDecoyMode } = await loadOpening();
  if (entry === latestEntry) tellServerOfDecoyMode(false);
}

/** A wrong PIN is answered while the app still starts, too. Only the sign-out for one too many needs the rest. */
async function refuseAhead(
  account: string,
  entry: Entry,
  counted: CountedGuess | undefined,
): Promise<EntryOutcome | undefined> {
  // Another PIN may hold by now.
  if (!counted || isOneTooMany(counted.wrongCount) || isForServerToJudge()) return undefined;
  inBackground("Following a wrong PIN", followWrongPin(entry));
  return refuseWrongPin(account, entry, counted.wrongCount);
}

interface Judged {
  judged: JudgedEntry | undefined;
  wasLocked: boolean;
}

async function followOnceThere(
  account: string,
  entry: Entry,
  { judged, wasLocked }: Judged,
): Promise<EntryOutcome> {
  const { verifySecurityPIN } = await whatFollows();
  // A start that fails takes the lock away, and nothing is there yet that would lock the app again.
  const isLockGone = wasLocked && !globalState.showedPinModal;
  if (currentUserNumber() !== account || isLockGone) return REFUSED;
  writeLogToFile("Verifying security pin");
  // The server may have had its say meanwhile.
  const latest = judged ?? (await judgeEntry(account, entry.pin));
  const { counted, isUnjudged } = latest ?? {};
  const { code } = isUnjudged ? WRONG : await verifySecurityPIN(entry.pin);
  if (code === "invalid_pin") {
    const { wrongCount } = counted ?? (await countGuess(account, "pin"));
    return refuseWrongPin(account, entry, wrongCount);
  }
  // The phone had yet to hear of a new PIN, and took that for a wrong one.
  if (counted) prefs.LOCKOUT_OWED.of(account).remove();
  // That forgives this guess with all others, so the chats needn't wait until it is taken back.
  if (code === "move_forward") return unlock(account, entry);
  const outcome = code === "empty_app" ? await showEmptyApp(account, entry) : REFUSED;
  if (counted) await tolerate("Taking the attempt back", counted.takeBack());
  if (code === "empty_app") await forgiveGuesses(account, "pin", entry.pin);
  return outcome;
}

async function follow(account: string, entry: Entry, state: Judged): Promise<EntryOutcome> {
  const { verdict, counted, isUnjudged } = state.judged ?? {};
  // The start may come to the sign-out only long after somebody can tell that the PIN was wrong.
  if (counted && isOneTooMany(counted.wrongCount)) await noteLockout(account);
  if (!isUnjudged && !(await settleChange(account, entry.pin))) return REFUSED;
  const ahead =
    verdict === "real" ? openAhead(account, entry) : refuseAhead(account, entry, counted);
  return (await ahead) ?? followOnceThere(account, entry, state);
}

async function takeEntry(entry: Entry): Promise<EntryOutcome> {
  const account = currentUserNumber();
  if (!account || isSigningOut()) return REFUSED;
  const wasLocked = globalState.showedPinModal;
  // Ahead of all else: whoever types the reverse PIN may have no time.
  const judged = await judgeEntry(account, entry.pin);
  try {
    if (await enforceLockout(account, judged?.counted)) return REFUSED;
    return await follow(account, entry, { judged, wasLocked });
  } finally {
    if (judged?.verdict === "reverse") await forgetTypedOnceDone(account);
  }
}

/** Takes a complete entry. `dontAsk` opens the skip window if it is the real PIN or the decoy. Never rejects. */
export function handlePinCallback(pin: Typed, dontAsk = false): Promise<EntryOutcome> {
  const hasLeft = watchLeaving();
  const wasLocked = globalState.showedPinModal;
  const entry = { pin, dontAsk, isLeft: hasLeft };
  latestEntry = entry;
  return inLockTurn(() => takeEntry(entry)).catch((error: unknown) => {
    // A start that fails takes the lock away, and says so itself.
    if (wasLocked && !globalState.showedPinModal) logFailure("Taking the PIN", error);
    else alertFailure("Taking the PIN", error, translateText("PIN_NOT_CHECKED"));
    return REFUSED;
  });
}

/** Resolves once no entry is being judged. */
export const entriesJudged = () => inLockTurn(async () => {});

/** With neither word, the account has been signed out for the wrong PIN, or the app was left. */
type Proof =
  | { isRight: true }
  | {
      isRight: false;
      /** The PIN is wrong. */
      wrongAttempt?: WrongAttemptInfo;
      /** Why it wasn't judged. */
      reason?: string;
    };

async function judge(pin: Typed, hasLeft: () => boolean): Promise<Proof> {
  const account = currentUserNumber();
  if (await enforceLockout(account)) return { isRight: false };
  const { passesAsPin } = await whatFollows();
  const judged = await judgeHere(account, pin, async () =>
    (await passesAsPin(pin)) ? "right" : "wrong",
  );
  // A change that is settled now may say something else of this PIN.
  const verdict = isChangeOpen(account) ? undefined : judged?.verdict;
  if (!isConcealing() && !(await settleChange(account, pin))) return { isRight: false };
  if (verdict ? verdict === "right" : await passesAsPin(pin)) {
    await forgiveGuesses(account, "pin", pin);
    if (hasLeft()) return { isRight: false };
    admitOwner(account, pin);
    return { isRight: true };
  }
  const { wrongCount } = judged?.counted ?? (await countGuess(account, "pin"));
  const wrongAttempt = await warnOfWrongPin(account);
  if (!isOneTooMany(wrongCount)) return { isRight: false, wrongAttempt };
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
