/**
 * The one owner of access: what the signed-in account still owes before its chats may show. It owes its PIN
 * from the moment in which it becomes the current one, whoever made it that, and again after every lock.
 */

import { useSyncExternalStore } from "react";
import { isPlausible } from "@/wire/time";
import { APP_BUILD } from "@/wire/version";
import { currentUserNumber } from "./account";
import { watchAccount } from "./async/lateReplies";
import { EListners } from "./channels";
import { isSecondStepOwed } from "./corvel/accountSettings";
import { ownRecord } from "./corvel/current";
import { allOf, emitLocalEvent, subscribeTo } from "./events";
import { globalState } from "./globalState";
import { hideOthersThan, nameOthersTo } from "./knownAccounts";
import { noteProofs, proofsOf } from "./state/proofs";
import { isSocketConnected, socketState } from "./state/socket";
import { getAccurateTime } from "./time/clock";
import type { Typed } from "./typed";

/** Locks that have a screen of their own. Their owners show and lift them. */
const RAISED_COVERS = ["showedPinModal", "showedFaceID", "showedStealthCover"] as const;
/** The password's follows from what is owed. */
export const COVER_FLAGS = [...RAISED_COVERS, "isPassCodeSecurityVisible"] as const;

type RaisedCover = (typeof RAISED_COVERS)[number];
export type CoverFlag = (typeof COVER_FLAGS)[number];

const owedNow = () => [isPinOwed(), isCodeOwed()].join();
let owedThen = "";

/** Call it once one of the answers below has changed. */
export function announceLock(): void {
  owedThen = owedNow();
  emitLocalEvent(EListners.lockChanged);
}

/** The app was opened with the decoy or the reverse PIN, and the real one hasn't followed. */
export function isConcealing(): boolean {
  return globalState.reversPinEnabled;
}

/** The PIN that was entered waited for a mailed code. That isn't owed any more, and the PIN may have been voided. */
const isPinInDoubt = () => Boolean(ownRecord.get().isPinUnconfirmed) && !isCodeOwed();

/** An account is signed in whose real PIN nobody has entered yet. A decoy stands in its place. */
export function isPinOwed(): boolean {
  const account = currentUserNumber();
  if (account === "" || isConcealing()) return false;
  return !proofsOf(account).hasPin || isPinInDoubt();
}

/** The password is asked for after the PIN, the decoy included. */
function isPasswordOwed(): boolean {
  return proofsOf(currentUserNumber()).isPasswordOwed === true;
}

/**
 * The sign-in waits for the code that was mailed, and so do the chats. A decoy doesn't, where only a PIN that somebody has
 * chosen at the lock has made the code due.
 */
export function isCodeOwed(): boolean {
  const user = ownRecord.get();
  const isDecoys = isByDecoy && Boolean(user.isPinUnconfirmed);
  return currentUserNumber() !== "" && isSecondStepOwed(user) && !isDecoys;
}

/** A page that mustn't be left stands in the place of every lock, though nobody may have entered the PIN. */
export function isHeldUp(): boolean {
  return globalState.showedDoNotCloseModal || globalState.currentStoreVersion > Number(APP_BUILD);
}

/** A page of the start has to be answered first, and nothing of the account opens meanwhile. */
export function isStoppedAtPage(): boolean {
  return isHeldUp() || isCodeOwed() || (isPinOwed() && !isAppLocked());
}

export function isCoverShown(flag: CoverFlag): boolean {
  if (isHeldUp()) return false;
  if (flag !== "isPassCodeSecurityVisible") return Boolean(globalState[flag]);
  return isPasswordOwed() && (globalState.showedPinModal || !isPinOwed());
}

/** The PIN lock, the biometric gate, the no-network page or the password lock covers the app. */
export function isAppLocked(): boolean {
  return COVER_FLAGS.some(isCoverShown);
}

/** The account still waits for its PIN, its password or a mailed code, also while another page stands in their place. */
export const isProofOwed = () => isPinOwed() || isPasswordOwed() || isCodeOwed();

/** Whoever looks at the screen may be anybody. An open decoy isn't shut: it has things of its own to say. */
export const isShut = (): boolean => isAppLocked() || isStoppedAtPage();

/** Whether nothing but the no-network page may stand before the chats. Their owner can't take that away. */
export function areChatsUnlocked(): boolean {
  const isLocked = COVER_FLAGS.some((flag) => flag !== "showedStealthCover" && isCoverShown(flag));
  return !isProofOwed() && !isLocked && !isConcealing() && !isHeldUp();
}

/**
 * Whether anything of the account's chats may show now, be it a screen, a banner, a badge or what a link
 * leads to. With nobody signed in there is nothing to hide.
 */
export const mayShowChats = (): boolean =>
  areChatsUnlocked() && !isCoverShown("showedStealthCover");

/** Hears of every change to the answers above, in the shape `useSyncExternalStore` reads. */
export function subscribeToLock(listener: () => void): () => void {
  return subscribeTo(EListners.lockChanged, listener);
}

/** Resolves at once, or as soon as the lock has lifted for the real PIN. The account may be another then. */
export function whenChatsMayShow(): Promise<void> {
  return new Promise((resolve) => {
    function look(): void {
      if (!mayShowChats()) return;
      stop();
      resolve();
    }
    const stop = subscribeToLock(look);
    look();
  });
}

/**
 * Runs the step at once or, under a lock, as soon as that has gone, whoever it has let in. The result calls
 * it off.
 */
export function onceUncovered(step: () => void): () => void {
  if (!isAppLocked()) {
    step();
    return () => {};
  }
  const stop = subscribeToLock(() => {
    if (isAppLocked()) return;
    stop();
    step();
  });
  return stop;
}

export function useIsConcealing(): boolean {
  return useSyncExternalStore(subscribeToLock, isConcealing);
}

/** The listener runs at once when a decoy or reverse PIN is entered, and again at each further one. */
export function onConcealingBegun(listener: () => void): () => void {
  return subscribeTo(EListners.reverseOrDecoyEnabled, (isOn) => isOn && listener());
}

/** For what takes away screens and the like. It spares those of a decoy to which somebody comes back. */
export const onEmptyAppBegun = (listener: () => void): (() => void) =>
  onConcealingBegun(() => isDecoyKept() || listener());

/** For the owner of the lock that the flag belongs to. */
export function setCoverShown(flag: RaisedCover, isShown: boolean): void {
  if (Boolean(globalState[flag]) === isShown) return;
  globalState[flag] = isShown;
  announceLock();
}

/**
 * Whether the server has told, in this connection, what the account asks for. Until then another device may have
 * changed that because somebody knows the old PIN, who may have found this phone.
 */
let isHeard = false;
socketState.subscribe(() => {
  if (!isSocketConnected()) isHeard = false;
});

/**
 * An account that asks for its password does so at a start and after a switch, not at every lock. That it needn't
 * be asked for counts only once the server was heard.
 */
function settlePasswordQuestion(account: string): void {
  if (proofsOf(account).isPasswordOwed !== undefined) return;
  const isPasswordOwed = Boolean(ownRecord.get().isPassCodeEnabled);
  if (isPasswordOwed || isHeard) noteProofs(account, { isPasswordOwed });
}

/** Whose PIN the lock asks for. */
let lockedAccount = "";

/**
 * The lock names its account and compares with its PIN, so it doesn't fit whoever is signed in next behind it, nor the
 * same account after a quick login, which brings no PIN. What that account owes is asked for anew.
 */
function dropLockOfAnother(): void {
  const account = currentUserNumber();
  if (account === "" || lockedAccount === "") return;
  const { userNumber, pin } = ownRecord.get();
  if (account === lockedAccount && (pin || userNumber !== account)) return;
  lockedAccount = "";
  setCoverShown("showedPinModal", false);
}

/** In place of a lock, where that keeps away for now. */
export function owePin(): void {
  noteProofs(currentUserNumber(), { hasPin: false });
  announceLock();
}

/** From here on the account owes its PIN, until `openChats`. Others ask for it through `EListners.openSecurityPin`. */
export function shutChats(): void {
  const account = currentUserNumber();
  settlePasswordQuestion(account);
  noteProofs(account, { hasPin: false });
  lockedAccount = account;
  globalState.showedPinModal = true;
  announceLock();
}

/**
 * Shows or hides only the lock's screen, which opens nothing. It stays over an account that still owes its PIN, whatever
 * the caller has done before: on a full disk a sign-out may not have lasted.
 */
export function setPinLockShown(isShown: boolean): void {
  if (isShown || !isPinOwed()) setCoverShown("showedPinModal", isShown);
}

/** For a start that has failed: its page offers another try in the lock's place. Only while nothing else is drawn. */
export function giveWayToStart(): void {
  setCoverShown("showedPinModal", false);
}

/**
 * Stands for a PIN that was typed when the account was last opened, within the time for which its
 * owner isn't asked again.
 */
export const TYPED_RECENTLY = Symbol("the PIN was typed recently");

/**
 * The one way to the chats: the account's real PIN, as it was just typed. Whoever calls has had it checked, by
 * this phone or by the server. What else the account asks for is owed still.
 */
export function openChats(account: string, pin: Typed | typeof TYPED_RECENTLY): void {
  // Another device may have changed the PIN since it was judged, as during a sign-in.
  if (account !== currentUserNumber() || globalState.isPinChanged) return;
  settlePasswordQuestion(account);
  if (isConcealing()) setConcealing(false);
  // Who was on a page that needs the owner isn't asked for the same PIN twice in a row.
  const isTypedNow = pin !== TYPED_RECENTLY;
  if (isTypedNow) nameOthersTo(account);
  const isOwnerBack = isTypedNow && proofsOf(account).owner === "away";
  noteProofs(account, {
    hasPin: true,
    typedAt: isTypedNow ? getAccurateTime() : Number(ownRecord.get().pinDisabledTime),
    isUnheard: !isHeard,
    ...(isOwnerBack && { owner: "here" }),
  });
  globalState.showedPinModal = false;
  announceLock();
}

/**
 * Call it once the server's word on the account has been taken over. The chats may have been opened before, by what
 * this phone knew alone.
 */
export function noteHeard(): void {
  const account = currentUserNumber();
  isHeard = true;
  if (!proofsOf(account).isUnheard) return;
  noteProofs(account, { isUnheard: false });
  settlePasswordQuestion(account);
  announceLock();
}

/** The account's password was just typed, and is right. */
export function settlePassword(account: string, _password: Typed): void {
  if (account !== currentUserNumber()) return;
  noteProofs(account, { isPasswordOwed: false });
  announceLock();
}

/**
 * Whether the account was opened here with its real PIN after that moment, and with no decoy since. A time to come is from
 * a clock that was wrong, and proves nothing.
 */
export function wasOpenedSince(moment: number): boolean {
  const { typedAt = 0 } = proofsOf(currentUserNumber());
  return !isConcealing() && typedAt > moment && isPlausible(typedAt, getAccurateTime());
}

/** For the page that holds the person while the account's keys are changed. */
export function setHeldUp(isHeld: boolean): void {
  if (globalState.showedDoNotCloseModal === isHeld) return;
  globalState.showedDoNotCloseModal = isHeld;
  announceLock();
}

/** Whether a decoy PIN has opened the empty app. After a reverse PIN the phone still has to tell the friends. */
let isByDecoy = false;

/** Whether the decoy PIN has led from the lock back to the decoy that was open before it. */
let isBackInDecoy = false;

/** What is open there is the decoy's own, and stays: whoever comes back to the real app finds it as he has left it. */
export const isDecoyKept = (): boolean => isBackInDecoy;

/** Whether it was the decoy PIN that opened the app last, also behind the lock that follows. */
export const isUnderDecoy = (): boolean => isByDecoy && isConcealing();

/**
 * Whether somebody uses the empty app, who may hear of nothing real. Its lock is the same as any other, and a sign-out ends
 * it.
 */
export const isEmptyAppOpen = (): boolean =>
  isConcealing() && !isAppLocked() && currentUserNumber() !== "";

/**
 * Whoever uses a decoy's empty app isn't seen online in its owner's name, whatever he does there. At the lock the
 * phone is online, as ever.
 */
export const isDecoyOpen = (): boolean => isUnderDecoy() && !isAppLocked();

/** In place of `openChats`, where it is the decoy PIN that isn't asked for again. */
export function openDecoyAgain(): void {
  settlePasswordQuestion(currentUserNumber());
  setConcealing(true, "decoy");
}

/** Resolves at once, or as soon as the account's decoy is no longer open, or the account has gone. */
function untilDecoyCloses(isSameAccount: () => boolean): Promise<void> {
  return new Promise((resolve) => {
    function look(): void {
      if (isDecoyOpen() && isSameAccount()) return;
      stop();
      resolve();
    }
    const stop = allOf(subscribeToLock(look), ownRecord.subscribe(look));
    look();
  });
}

/**
 * For what the owner may be waiting for, such as the answer to "Block". If a decoy has opened meanwhile, it ends only
 * once that is closed: whoever looks on would be told whom it was about.
 */
export async function endOutsideDecoy<Result>(work: Promise<Result>): Promise<Result> {
  const isOwners = !isDecoyOpen();
  const isSameAccount = watchAccount();
  try {
    return await work;
  } finally {
    if (isOwners && isDecoyOpen()) await untilDecoyCloses(isSameAccount);
  }
}

/** While concealing, whoever uses the app hasn't entered the real PIN. */
export function setConcealing(isOn: boolean, by?: "decoy"): void {
  const account = currentUserNumber();
  isBackInDecoy = isOn && by === "decoy" && isUnderDecoy() && isAppLocked();
  isByDecoy = by === "decoy";
  if (isOn) noteProofs(account, { hasPin: false });
  if (isOn && account) hideOthersThan(account);
  // What the decoy has opened isn't open to the owner, nor the other way round.
  if (isOn !== isConcealing()) noteProofs(account, { owner: undefined, mayFinish: undefined });
  // A page that asks for the PIN takes the decoy's there, too, and doesn't ask for it twice in a row.
  if (isBackInDecoy && proofsOf(account).owner === "away") noteProofs(account, { owner: "here" });
  globalState.reversPinEnabled = isOn;
  emitLocalEvent(EListners.reverseOrDecoyEnabled, isOn);
  announceLock();
}

// A sign-in and a sign-out change the answers too, and so does the server's word on the second step.
ownRecord.subscribe(() => {
  dropLockOfAnother();
  if (owedNow() !== owedThen) announceLock();
});
