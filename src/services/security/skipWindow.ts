/**
 * The time for which a person has asked not to be asked for the PIN. Whoever did so with the decoy PIN finds the empty app:
 * that window never says of the account's own PIN that it may be skipped, so it opens no chats, whatever becomes of its note.
 */

import { currentUserNumber } from "@/core/account";
import { isAppLocked, isConcealing, isPinOwed, isUnderDecoy } from "@/core/appLock";
import { EListners } from "@/core/channels";
import { corvelService } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import { emitLocalEvent, subscribeTo } from "@/core/events";
import { prefs } from "@/core/prefs";
import { getAccurateTime } from "@/core/time/clock";
import { device } from "@/device";
import {
  isDecoySkipped,
  isPinSkipped,
  setDontAskChoice,
  skipDecoy,
  stopSkippingDecoy,
} from "./dontAsk";
import { skipWindowEnd } from "./nextLock";
import { isForServerToJudge } from "./ownPin";

/** A clock that falls by more was set back. */
const MOST_CORRECTED_MS = 5 * 60_000;

/** When the window was last found open, by a timer that nobody can set. */
let lastFoundOpen: { account: string; moment: number } | undefined;

function isNotedAsOpen(): boolean {
  const { user, pinDisabled } = prefs.pinDisabled.of(currentUserNumber()).get();
  return user === currentUserNumber() && pinDisabled !== false;
}

/** For the PIN that was typed last, be it the decoy. */
export async function openSkipWindow(): Promise<void> {
  const user = currentUserNumber();
  const pinDisabled = !isUnderDecoy();
  // It may say that the account's own window had to be closed.
  if (pinDisabled) device.lastNote.set(false);
  const noted = pinDisabled ? prefs.pinDisabled.of(user).save({ user, pinDisabled }) : skipDecoy();
  const pinDisabledTime = String(getAccurateTime());
  await Promise.all([noted, corvelService.set({ pinDisabled, pinDisabledTime })]);
}

/**
 * In force at once; resolves when it is saved. Where a full disk keeps it from that, the next start would find the window
 * open, and the chats with it, though their owner has logged out or somebody has typed a decoy PIN.
 */
export async function closeSkipWindow(): Promise<void> {
  // Only for an open one: the decoy closes it each time, and whoever reads the note would know that PIN by it.
  if (isPinSkipped() || isNotedAsOpen()) device.lastNote.set(true);
  stopSkippingDecoy();
  const note = prefs.pinDisabled.of(currentUserNumber());
  // That needs no room, or the kept one, and without the note the window is closed, whatever the account's row says.
  if (isNotedAsOpen()) note.erase();
  await Promise.all([note.save({}), corvelService.set({ pinDisabled: false })]);
  device.lastNote.set(false);
}

const hasRunOutBy = (time: number) => !(time < skipWindowEnd());

/** Before the PIN, or the server's last word on the time, an old window would be open again. */
function isClockSetBack(): boolean {
  const openedAt = Number(corvelService.get().pinDisabledTime);
  const latest = Math.max(openedAt, prefs.lastServerTime.get());
  return getAccurateTime() < latest - MOST_CORRECTED_MS;
}

/** Nothing of a decoy is left once the chats are open. And only at its lock could the phone tell others of a reverse PIN. */
const isDecoyOver = () =>
  !(isConcealing() || isPinOwed()) || prefs.REVERSE_PIN_AT.of(currentUserNumber()).get() > 0;

/**
 * Whether the window is open: both the note and the account's row have to say so, and neither for a decoy's. One that has run
 * out, has no start, or was closed on a full disk, is closed on the way.
 */
export function checkIfSkipPinVerification(): boolean {
  const isDecoys = isDecoySkipped();
  const parts = [Boolean(corvelService.get().pinDisabled), isNotedAsOpen()];
  if (!isDecoys && !parts.includes(true)) return false;
  const isHalfClosed = parts.includes(isDecoys) || device.lastNote.isSet();
  const isOver = isHalfClosed || (isDecoys && isDecoyOver());
  if (isOver || hasRunOutBy(getAccurateTime()) || isClockSetBack()) {
    inBackground("Closing the skip window", closeSkipWindow());
    return false;
  }
  lastFoundOpen = { account: currentUserNumber(), moment: performance.now() };
  return true;
}

/** A PIN that only the server knows is asked for whatever the window says. */
export function isUnlockWaived(): boolean {
  return !isForServerToJudge() && checkIfSkipPinVerification();
}

/**
 * The chats may have opened because the clock was wrong. A window that runs out while the app is in
 * use locks it at the next return.
 */
function checkAgainstServer(): void {
  if (lastFoundOpen?.account !== currentUserNumber() || !isPinSkipped()) return;
  const elapsed = performance.now() - lastFoundOpen.moment;
  if (isAppLocked() || !hasRunOutBy(getAccurateTime() - elapsed)) return;
  inBackground("Closing the skip window", closeSkipWindow());
  emitLocalEvent(EListners.openSecurityPin);
}

/** Once, before the first connection. */
export function listenForServerTime(): void {
  subscribeTo(EListners.serverTimeTold, checkAgainstServer);
}

/** For a person who wants the PIN asked for at each return, or needs it to be. */
export function stopSkippingPin(): Promise<void> {
  setDontAskChoice(false);
  return closeSkipWindow();
}
