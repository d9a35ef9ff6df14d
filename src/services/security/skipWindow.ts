/** The time for which a person has asked not to be asked for the PIN. */

import { currentUserNumber } from "@/core/account";
import { corvelService } from "@/core/corvel";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { prefs } from "@/core/prefs";
import { getAccurateTime } from "@/core/time/clock";

function noteWindow(pinDisabled: boolean): void {
  const entry = { user: currentUserNumber(), pinDisabled };
  prefs.pinDisabled.of(currentUserNumber()).set(entry);
}

function isNotedAsOpen(): boolean {
  const { user, pinDisabled } = prefs.pinDisabled.of(currentUserNumber()).get();
  return user === currentUserNumber() && pinDisabled !== false;
}

export async function openSkipWindow(): Promise<void> {
  noteWindow(true);
  await corvelService.set({ pinDisabled: true, pinDisabledTime: String(getAccurateTime()) });
}

/** In force at once; resolves when it is saved. */
export async function closeSkipWindow(): Promise<void> {
  noteWindow(false);
  await corvelService.set({ pinDisabled: false });
}

/** Whether the window is open. One that has run out, or has no start, is closed on the way. */
export function checkIfSkipPinVerification(): boolean {
  const { pinDisabled, pinDisabledTime } = corvelService.get();
  if (!pinDisabled && !isNotedAsOpen()) return false;
  const deadline = Number(pinDisabledTime) + globalState.disablePinDuration * 60_000;
  if (deadline > getAccurateTime()) return Boolean(pinDisabled);
  inBackground("Closing the skip window", closeSkipWindow());
  return false;
}

/** A PIN that was changed elsewhere is asked for whatever the window says. */
export function isUnlockWaived(): boolean {
  if (globalState.isPinChanged) return false;
  return checkIfSkipPinVerification() || isNotedAsOpen();
}

/** How the don't-ask switch stands: on, until the person turns it off. */
export function getDontAskChoice(): boolean {
  return prefs.isPinDisabledByMe.get();
}

export function setDontAskChoice(isOn: boolean): void {
  prefs.isPinDisabledByMe.set(isOn);
}
