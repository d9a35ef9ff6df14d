/** The moment at which an account's chats destroy themselves, and what moves it. */
import { currentUserNumber } from "@/core/account";
import { areChatsUnlocked, isCodeOwed, mayShowChats } from "@/core/appLock";
import { setSelfDestructionTime } from "@/core/corvel/accountSettings";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { getAccurateTime } from "@/core/time/clock";
import { isErasureOwed, reverseCutShortAt, spareWhatFollows } from "./cutShort";

export function chosenSeconds(account: string): number | undefined {
  const id = prefs.SELF_DESTRUCTION_ID.of(account).get();
  return globalState.selfDestructDurations[id]?.durationSeconds;
}

/** Nothing unless the account's deadline lies before `time`. */
export function overdueSeconds(account: string, time = getAccurateTime()): number | undefined {
  const isOverdue = prefs.SELF_DESTRUCTION_TIME.of(account).get() < time;
  return isOverdue ? chosenSeconds(account) : undefined;
}

/** Whether the account's chats are to go as soon as the server has been asked. */
export function isSelfDestructDue(account = currentUserNumber()): boolean {
  return overdueSeconds(account) !== undefined;
}

/**
 * Whether the account's chats are to be erased or are being erased, here or elsewhere, so that nobody may make a copy of
 * them.
 */
export function isErasureDue(account: string): boolean {
  return isErasureOwed(account) || reverseCutShortAt(account) > 0 || isSelfDestructDue(account);
}

function putOff(account: string): void {
  const seconds = chosenSeconds(account);
  if (seconds) setSelfDestructionTime(seconds, account);
}

/** Whose chats were opened in this run, until that account is left. */
let opened = "";

function noteOpened(account: string): void {
  opened = account;
  spareWhatFollows(account);
}

/**
 * To be told as soon as somebody has typed the account's real PIN. Neither a quick login nor the decoy PIN proves the
 * owner, so they put no self-destruct off.
 */
export function realPinEntered(account: string): void {
  noteOpened(account);
  // Until a mailed code has come, the PIN may be one that somebody else has chosen by a proof.
  if (!isCodeOwed()) putOff(account);
}

/**
 * To be told when the chats have opened without the PIN, since its owner has asked not to be asked. A finder may use them
 * too, though only until he leaves the app after that time. It counts as the typed PIN does, also where the chats stay
 * hidden without a line: an owner who opens them every day would lose them.
 */
export function openedWithoutPin(account: string): void {
  noteOpened(account);
  lastProofGiven();
}

function putOffIf(isOpen: boolean): void {
  const account = currentUserNumber();
  if (account && account === opened && isOpen) putOff(account);
}

/** To be told when the passkey or the password, which such an opening may wait for, has followed. */
export const lastProofGiven = (): void => putOffIf(areChatsUnlocked());

/**
 * Call it when somebody leaves the app, and once a mailed code has opened the chats. A window may have stayed in view
 * for weeks since the PIN that opened it, and the next start would erase chats that were in use until now.
 */
export const openChatsUsed = (): void => putOffIf(mayShowChats());

/** Counts a sign-out or a switch as use. Afterwards only somebody who types the PIN can put the deadline off. */
export function sessionLeft(): void {
  openChatsUsed();
  opened = "";
}
