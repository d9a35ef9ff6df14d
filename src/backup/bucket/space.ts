/**
 * A server without space reads a refused file to its end, so that file isn't sent again with every
 * return to the app.
 */
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { getAccurateTime } from "@/core/time/clock";
import { backupState } from "../backupState";

const WAITS_MS = 24 * 60 * 60_000;

const REFUSED_AT = {
  snapshot: backupPrefs.snapshotRefusedAt,
  media: backupPrefs.mediaRefusedAt,
};
type Large = keyof typeof REFUSED_AT;

export function noteServerFull(account: string, refused?: Large): void {
  if (refused) REFUSED_AT[refused].of(account).set(getAccurateTime());
  backupState.set({ serverFullFor: account });
}

export function forgetServerFull(account: string): void {
  for (const refusedAt of Object.values(REFUSED_AT)) refusedAt.of(account).remove();
  backupState.set({ serverFullFor: "" });
}

/** For an upload that begins by itself. One that the person asks for is tried at once. */
export function waitsForSpace(what: Large, account: string): boolean {
  const age = getAccurateTime() - REFUSED_AT[what].of(account).get();
  const isWaiting = age >= 0 && age < WAITS_MS;
  // The backup's page tells that the server is full, also after a restart of the app.
  if (isWaiting) backupState.set({ serverFullFor: account });
  return isWaiting;
}
