/** The time for which a person has asked not to be asked for the PIN. */

import { currentUserNumber } from "@/core/account";
import { isAppLocked } from "@/core/appLock";
import { EListners } from "@/core/channels";
import { corvelService } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import { emitLocalEvent, subscribeTo } from "@/core/events";
import { prefs } from "@/core/prefs";
import { getAccurateTime } from "@/core/time/clock";
import { device } from "@/device";
import { setDontAskChoice } from "./dontAsk";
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

export async function openSkipWindow(): Promise<void> {
  device.lastNote.set(false);
  const user = currentUserNumber();
  const noted = prefs.pinDisabled.of(user).save({ user, pinDisabled: true });
  const pinDisabledTime = String(getAccurateTime());
  await Promise.all([noted, corvelService.set({ pinDisabled: true, pinDisabledTime })]);
}

/**
 * In force at once; resolves when it is saved. Where a full disk keeps it from that, the next start would find the window
 * open, and the chats with it, though their owner has logged out or somebody has typed a decoy PIN.
 */
export async function closeSkipWindow(): Promise<void> {
  // Only for an open one: the decoy closes it each time, and whoever reads the note would know that PIN by it.
  if (corvelService.get().pinDisabled || isNotedAsOpen()) device.lastNote.set(true);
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

/**
 * Whether the window is open: both the note and the account's row have to say so. One that has run out, has no start, or was
 * closed on a full disk, is closed on the way.
 */
export function checkIfSkipPinVerification(): boolean {
  const pinDisabled = Boolean(corvelService.get().pinDisabled);
  const isNoted = isNotedAsOpen();
  if (!pinDisabled && !isNoted) return false;
  const isHalfClosed = pinDisabled !== isNoted || device.lastNote.isSet();
  if (isHalfClosed || hasRunOutBy(getAccurateTime()) || isClockSetBack()) {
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
  if (lastFoundOpen?.account !== currentUserNumber() || !corvelService.get().pinDisabled) return;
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
