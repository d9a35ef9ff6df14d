/** When the PIN lock goes up, and when it lifts without a PIN. */

import { alertFailure } from "@/api/tellFailure";
import { currentUserNumber } from "@/core/account";
import { alertService } from "@/core/alerts";
import {
  isCodeOwed,
  isConcealing,
  mayShowChats,
  openChats,
  openDecoyAgain,
  owePin,
  shutChats,
  subscribeToLock,
  TYPED_RECENTLY,
} from "@/core/appLock";
import { EListners } from "@/core/channels";
import { corvelService } from "@/core/corvel";
import { inBackground, logFailure, tolerate, writeLogToFile } from "@/core/debugLog";
import { emitLocalEvent, subscribeTo } from "@/core/events";
import { globalState } from "@/core/globalState";
import { callState, isInCall } from "@/core/state/calls";
import { whenListReady } from "@/core/state/startedUp";
import { translateText } from "@/core/texts";
import { getLockouts } from "@/db/accounts/lockouts";
import { getConversations, getFirstConversations } from "@/db/conversations/chatList";
import { getReadyToWrite } from "@/db/engine/announcing";
import { loadPicturesOfChats } from "@/db/friends/friendsMap";
import { device } from "@/device";
import { openedWithoutPin } from "../erasing/deadline";
import { isDecoySkipped } from "../security/dontAsk";
import { countGuess, warnOfWrongPin } from "../security/guesses";
import { leadOn } from "../security/leadOn";
import { ownPin } from "../security/ownPin";
import { closeSkipWindow, isUnlockWaived } from "../security/skipWindow";
import { isSigningOut } from "../session/signingOut";
import {
  ATTEMPTS_BEFORE_SIGN_OUT,
  enforceLockout,
  entriesJudged,
  followOnceStarted,
  inLockTurn,
} from "./entries";
import { loadOpening, whatFollows } from "./whatFollows";

/**
 * So that the list is there when the lock lifts. Whoever has typed the PIN already waits for its top alone, and the
 * database has time for that while the app's code still loads.
 */
async function readChats(account: string): Promise<void> {
  await getFirstConversations(account);
  await loadPicturesOfChats();
  await entriesJudged();
  await Promise.all([getReadyToWrite(), getConversations(account)]);
}

function showLock(): void {
  const account = currentUserNumber();
  if (!account || globalState.showedPinModal) return;
  alertService.dismissAll();
  shutChats();
  const enforcing = inLockTurn(() => enforceLockout(account));
  inBackground("Looking for a lockout", enforcing);
  inBackground("Getting local conversations", readChats(account));
}

/** Asks for the PIN whatever the skip window says, as for whoever can't pass another lock. */
export function demandPin(): void {
  inBackground("Closing the skip window", closeSkipWindow());
  showLock();
}

/**
 * Each decoy that is tried out tells whether it is the real PIN. After a few, whoever holds the open phone has to
 * enter that, which forgives them. False while it is being asked for, and where the guess can't be counted. Never
 * rejects.
 */
export async function mayTryDecoy(): Promise<boolean> {
  try {
    const account = currentUserNumber();
    const { pin: before } = await getLockouts(account);
    // One more on record than the lock allows would sign the owner out before he can type his PIN.
    const isSpent = before && before.wrongCount >= ATTEMPTS_BEFORE_SIGN_OUT;
    const guess = isSpent ? before : await countGuess(account, "pin");
    if (!isSpent) await warnOfWrongPin(account);
    if (guess.wrongCount < ATTEMPTS_BEFORE_SIGN_OUT) return true;
    demandPin();
  } catch (error) {
    alertFailure("Counting a decoy", error, translateText("PIN_NOT_CHECKED"));
  }
  return false;
}

/**
 * For whoever has forgotten the PIN at the lock: that of a decoy reaches no server. False if a PIN has lifted the lock
 * meanwhile. Any lock waits for its entries here, or the wait would tell of a decoy.
 */
export async function leaveDecoy(): Promise<boolean> {
  const { stopConcealing } = await whatFollows();
  return inLockTurn(async () => {
    if (globalState.showedPinModal) stopConcealing();
    return globalState.showedPinModal;
  });
}

async function openWithoutPin(account: string): Promise<void> {
  if (currentUserNumber() !== account || isSigningOut() || (await enforceLockout(account))) return;
  // While the app still starts, the chat list opens ahead of the engines, which all else waits for.
  const following = (await whenListReady()) ? undefined : await whatFollows();
  // The start has begun to read them, and without them the list would first show initials.
  if (!following) await tolerate("Reading the first pictures", loadPicturesOfChats());
  if (currentUserNumber() !== account) return;
  // Meanwhile the lock may have gone up for a reason that no window waives, such as a PIN that was
  // changed elsewhere.
  if (isConcealing() || !isUnlockWaived()) return;
  if (isDecoySkipped()) {
    // It comes as the chats would, and finds nothing to show.
    globalState.isMovedForward = false;
    openDecoyAgain();
    // It won't connect, which would see to that.
    emitLocalEvent(EListners.stealthWipeout, true);
  } else {
    openChats(account, TYPED_RECENTLY);
    openedWithoutPin(account);
    if (following) {
      await following.openRealApp();
      following.resumeAfterUnlock();
      return;
    }
  }
  await leadOn(corvelService.get());
  inBackground("Following the unlock", followOnceStarted(account));
}

/** While the skip window is open, unlocks as if the PIN that has opened it had been entered. */
export async function unlockIfWaived(): Promise<void> {
  // What the decoy PIN has opened stays as it is, and only the real one leads out.
  if (!ownPin() || isConcealing() || !isUnlockWaived()) return;
  const account = currentUserNumber();
  await inLockTurn(() => openWithoutPin(account)).catch((error: unknown) => {
    logFailure("Unlocking without the PIN", error);
    showLock();
  });
}

/** The lock was put off, by a call or the skip window, until somebody comes back or the call is over. */
let isPutOff = false;

/** For an app that is left during a call, or within the skip window. */
export function putLockOff(): void {
  isPutOff = true;
}

/** Whoever comes back is asked for the PIN, as far as it is due by now. */
export function lockForReturn(): void {
  if (isPutOff) lockAtLast();
  else inBackground("Unlocking without the PIN", unlockIfWaived());
}

function lockAtLast(): void {
  isPutOff = false;
  checkSixDigit();
}

function lockAfterCall(): void {
  if (!isPutOff || isInCall()) return;
  // Nobody has come back yet, and the window may be over by then.
  if (device.appState.current() === "background" && isUnlockWaived()) return;
  lockAtLast();
}

/**
 * Puts the lock up before it returns, unless there is nothing to lock or the PIN may be skipped. A call that it never
 * covers puts it off.
 */
export function checkSixDigit(): void {
  // The page that waits for the code asks for the PIN afterwards: whoever comes back to it may be somebody else.
  if (isCodeOwed()) owePin();
  if (isCodeOwed() || !ownPin() || globalState.showedPinModal) return;
  if (callState.get().isOnVideoCall) {
    putLockOff();
    return;
  }

  writeLogToFile("Pin inactive");
  if (isUnlockWaived()) inBackground("Unlocking without the PIN", unlockIfWaived());
  else showLock();
}

/** The lock leads to the page that asks for a mailed code. From open chats nothing else would. */
function lockOnceCodeIsOwed(): void {
  let wereChatsOpen = mayShowChats();
  subscribeToLock(() => {
    const isNews = wereChatsOpen && isCodeOwed();
    wereChatsOpen = mayShowChats();
    if (isNews) showLock();
  });
}

/** Once, at start-up. */
export function listenForLockRequests(): void {
  lockOnceCodeIsOwed();
  inBackground("Loading what follows a PIN", loadOpening());
  subscribeTo(EListners.openSecurityPin, checkSixDigit);
  callState.subscribe(lockAfterCall);
  subscribeTo(EListners.pinUpdatedFromVemmo, showLock);
}
