/**
 * What waits to be sent may have been written by somebody who knows only a former PIN, whose owner has therefore
 * changed it on another device. It stays here until the new one is typed.
 */
import { numberFrom } from "@/wire/fields";
import { currentUserNumber } from "./account";
import { isPinOwed, subscribeToLock } from "./appLock";
import { ownRecord } from "./corvel/current";
import { globalState } from "./globalState";
import { noteProofs, proofsOf } from "./state/proofs";

const proofs = () => proofsOf(currentUserNumber());

/** Call it as the server greets this phone, or says it otherwise. An answer may be older than the greeting. */
export function notePinChange(changedAt = 0): void {
  const pinChangedAt = Math.max(changedAt, proofs().pinChangedAt ?? 0);
  noteProofs(currentUserNumber(), { pinChangedAt });
}

function changeHeardOf(): number {
  const noted = 1000 * numberFrom(globalState.updatedPinValues?.changedPinDT);
  return Math.max(proofs().pinChangedAt ?? 0, noted);
}

/** The PIN's last change that this phone has heard of, or 0: in whole seconds, since it is noted so. */
export const lastPinChange = () => Math.floor(changeHeardOf() / 1000);

/**
 * The server has told of a change that this phone doesn't know. That PIN may be its own, if the answer was lost, which
 * the server has yet to say.
 */
export function isPinInQuestion(): boolean {
  const changedAt = Math.floor((proofs().pinChangedAt ?? 0) / 1000);
  return !globalState.isPinChanged && changedAt > numberFrom(ownRecord.get().changedPinDT);
}

/** The owner has another PIN than this phone goes by, or may have. */
const isPinOutdated = () => Boolean(globalState.isPinChanged) || isPinInQuestion();

/** A quick login knows the account by its stored password alone, and no PIN that it could compare. */
const isPinUnknown = () => isPinOwed() && !ownRecord.get().pin;

function isSinceChange(writtenAt: number): boolean {
  const changedAt = changeHeardOf();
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
  // The server may have answered meanwhile.
  sendHeld();
}

function sendHeld(): void {
  if (isPinOutdated() || isPinUnknown()) return;
  const steps = [...held.values()];
  held.clear();
  if (currentUserNumber() !== "") for (const send of steps) send();
}
subscribeToLock(sendHeld);
ownRecord.subscribe(sendHeld);
