/**
 * The one owner of access: what the signed-in account still owes before its chats may show. It owes its PIN
 * from the moment in which it becomes the current one, whoever made it that, and again after every lock.
 */

import { useSyncExternalStore } from "react";
import { numberFrom } from "@/wire/fields";
import { APP_BUILD } from "@/wire/version";
import { currentUserNumber } from "./account";
import { watchAccount } from "./async/lateReplies";
import { within } from "./async/within";
import { EListners } from "./channels";
import { isSecondStepOwed } from "./corvel/accountSettings";
import { ownRecord } from "./corvel/current";
import { emitLocalEvent, subscribeTo } from "./events";
import { globalState } from "./globalState";
import { ANSWERED_WITHIN_MS } from "./state/away";
import { noteProofs, proofsOf } from "./state/proofs";
import { isSocketConnected, socketState } from "./state/socket";
import type { Typed } from "./typed";

/** Locks that have a screen of their own. Their owners show and lift them. */
type RaisedCover = "showedPinModal" | "showedFaceID" | "showedStealthCover";
/** The password's follows from what is owed. */
export type CoverFlag = RaisedCover | "isPassCodeSecurityVisible";

const COVER_FLAGS: readonly CoverFlag[] = [
  "showedPinModal",
  "showedFaceID",
  "showedStealthCover",
  "isPassCodeSecurityVisible",
];

const owedNow = () => [isPinOwed(), isCodeOwed()].join();
let owedThen = "";

function announce(): void {
  owedThen = owedNow();
  emitLocalEvent(EListners.lockChanged);
}

/** The app was opened with the decoy or the reverse PIN, and the real one hasn't followed. */
export function isConcealing(): boolean {
  return globalState.reversPinEnabled;
}

/** The PIN that was entered waited for a mailed code, and may have been voided in place of that. */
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

/** The sign-in waits for the code that was mailed, and so do the chats. */
export function isCodeOwed(): boolean {
  return currentUserNumber() !== "" && isSecondStepOwed(ownRecord.get());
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

/**
 * Whether anything of the account's chats may show now, be it a screen, a banner, a badge or what a link
 * leads to. With nobody signed in there is nothing to hide.
 */
export function mayShowChats(): boolean {
  return !isProofOwed() && !isAppLocked() && !isConcealing() && !isHeldUp();
}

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

/** Heard before anybody's next step, and again at each further decoy or reverse PIN. */
export function onConcealingBegun(listener: () => void): () => void {
  return subscribeTo(EListners.reverseOrDecoyEnabled, (isOn) => isOn && listener());
}

/** For the owner of the lock that the flag belongs to. */
export function setCoverShown(flag: RaisedCover, isShown: boolean): void {
  if (Boolean(globalState[flag]) === isShown) return;
  globalState[flag] = isShown;
  announce();
}

/**
 * Whether the server has told, in this connection, what the account asks for. Until then another device may have
 * changed that because somebody knows the old PIN, who may have found this phone.
 */
let isHeard = false;
socketState.subscribe(() => {
  if (!isSocketConnected()) isHeard = false;
});

/** The last change of the account's PIN, as told with this connection, and whether the server has yet to judge ours. */
let pinChange = { at: 0, isUnjudged: false };

/** Call it as the server greets this phone. That PIN may be the phone's own, if the answer to its change was lost. */
export function notePinChange(at = 0): void {
  const isNews = Math.floor(at / 1000) > numberFrom(ownRecord.get().changedPinDT);
  pinChange = { at, isUnjudged: isNews };
}

/** The owner has another PIN than this phone goes by, or may have. */
const isPinOutdated = () => Boolean(globalState.isPinChanged) || pinChange.isUnjudged;

/** A quick login knows the account by its stored password alone, and no PIN that it could compare. */
const isPinUnknown = () => isPinOwed() && !ownRecord.get().pin;

function isSinceChange(writtenAt: number): boolean {
  const heardOf = 1000 * numberFrom(globalState.updatedPinValues?.changedPinDT);
  const changedAt = Math.max(pinChange.at, heardOf);
  return changedAt > 0 && writtenAt > changedAt;
}

/** Whether this was done for a PIN that its owner had changed elsewhere by then, perhaps because somebody else knew it. */
export const isByFormerPin = (writtenAt: number) => isPinOutdated() && isSinceChange(writtenAt);

/** What is, or may be, by a former PIN isn't sent until the account's own is typed. */
export const isHeldForPin = (writtenAt: number) =>
  (isPinOutdated() || isPinUnknown()) && isSinceChange(writtenAt);

/** By what they send. */
const held = new Map<string, () => void>();

/** For what `isHeldForPin` has held back. Whoever is signed in by then may be somebody else. */
export function oncePinHolds(what: string, send: () => void): void {
  held.set(what, send);
}

function sendHeld(): void {
  if (isPinOutdated() || isPinUnknown()) return;
  const steps = [...held.values()];
  held.clear();
  if (currentUserNumber() !== "") for (const send of steps) send();
}
subscribeToLock(sendHeld);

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
 * The lock names its account and compares with its PIN, so it doesn't fit whoever is signed in next behind it.
 * What he owes is asked for anew.
 */
function dropLockOfAnother(): void {
  const account = currentUserNumber();
  if (account === "" || lockedAccount === "" || account === lockedAccount) return;
  lockedAccount = "";
  setPinLockShown(false);
}

/** From here on the account owes its PIN, until `openChats`. Others ask for it through `EListners.openSecurityPin`. */
export function shutChats(): void {
  const account = currentUserNumber();
  settlePasswordQuestion(account);
  noteProofs(account, { hasPin: false });
  lockedAccount = account;
  globalState.showedPinModal = true;
  announce();
}

/** Shows or hides only the lock's screen. Hiding it opens nothing. */
export function setPinLockShown(isShown: boolean): void {
  setCoverShown("showedPinModal", isShown);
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
  if (account !== currentUserNumber()) return;
  settlePasswordQuestion(account);
  if (isConcealing()) setConcealing(false);
  noteProofs(account, { hasPin: true, isUnheard: !isHeard });
  // Who was on a page that needs the owner isn't asked for the same PIN twice in a row.
  if (pin !== TYPED_RECENTLY && proofsOf(account).owner === "away") admitOwner(account, pin);
  globalState.showedPinModal = false;
  announce();
}

/**
 * Call it once the server's word on the account has been taken over. The chats may have been opened before, by what
 * this phone knew alone.
 */
export function noteHeard(): void {
  const account = currentUserNumber();
  const { isUnheard } = proofsOf(account);
  const { isUnjudged } = pinChange;
  isHeard = true;
  pinChange.isUnjudged = false;
  if (isUnheard) {
    noteProofs(account, { isUnheard: false });
    settlePasswordQuestion(account);
  }
  if (isUnheard || isUnjudged) announce();
}

/** The account's password was just typed, and is right. */
export function settlePassword(account: string, _password: Typed): void {
  if (account !== currentUserNumber()) return;
  noteProofs(account, { isPasswordOwed: false });
  announce();
}

/**
 * Whatever lets somebody into the account later asks for its PIN first, since the open app may be in anybody's
 * hands. The PIN was just typed for that, and is right. Under a decoy that is the decoy, which changes nothing.
 */
export function admitOwner(account: string, _pin: Typed): void {
  if (account !== currentUserNumber()) return;
  noteProofs(account, { owner: "here" });
  announce();
}

/** The page that needed the owner has closed or, "away", was left for so long that it may be somebody else's by now. */
export function dismissOwner(owner?: "away"): void {
  const account = currentUserNumber();
  const proofs = proofsOf(account);
  if (!proofs.owner) return;
  const mayFinish = isOwnerHere() ? within(ANSWERED_WITHIN_MS) : proofs.mayFinish;
  noteProofs(account, { owner, mayFinish });
  announce();
}

export function isOwnerHere(): boolean {
  return proofsOf(currentUserNumber()).owner === "here";
}

/** Whether a page that needs the owner stays as it is. A lock over it may yet find that he is back. */
export function mayStayOpen(): boolean {
  return isOwnerHere() || (proofsOf(currentUserNumber()).owner === "away" && isAppLocked());
}

/** For what sends such a change. It may have to be sent again after its page has closed. */
export function mayOpenWayIn(): boolean {
  return isOwnerHere() || proofsOf(currentUserNumber()).mayFinish?.() === true;
}

/** For the page that holds the person while the account's keys are changed. */
export function setHeldUp(isHeld: boolean): void {
  if (globalState.showedDoNotCloseModal === isHeld) return;
  globalState.showedDoNotCloseModal = isHeld;
  announce();
}

/** The reverse PIN conceals too, but has yet to tell the friends. */
let isByDecoy = false;

/** Whoever looks at the empty app may hear of nothing real. Its lock is the same as any other. */
export const isEmptyAppOpen = (): boolean => isConcealing() && !isAppLocked();

/**
 * Whoever uses a decoy's empty app isn't seen online in its owner's name, whatever he does there. At the lock the
 * phone is online, as ever.
 */
export const isDecoyOpen = (): boolean => isByDecoy && isEmptyAppOpen();

/** Resolves at once, or as soon as the account's decoy is no longer open, or the account has gone. */
function untilDecoyCloses(isSameAccount: () => boolean): Promise<void> {
  return new Promise((resolve) => {
    function look(): void {
      if (isDecoyOpen() && isSameAccount()) return;
      for (const stop of stops) stop();
      resolve();
    }
    const stops = [subscribeToLock(look), ownRecord.subscribe(look)];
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
  isByDecoy = by === "decoy";
  if (isOn) noteProofs(account, { hasPin: false });
  // What the decoy has opened isn't open to the owner, nor the other way round.
  if (isOn !== isConcealing()) noteProofs(account, { owner: undefined, mayFinish: undefined });
  globalState.reversPinEnabled = isOn;
  emitLocalEvent(EListners.reverseOrDecoyEnabled, isOn);
  announce();
}

// A sign-in and a sign-out change the answers too, and so does the server's word on the second step.
ownRecord.subscribe(() => {
  dropLockOfAnother();
  if (owedNow() !== owedThen) announce();
});
