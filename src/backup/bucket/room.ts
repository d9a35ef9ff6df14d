/** A server without room reads what it refuses to its end, so that isn't sent again with every return to the app. */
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

/** For whatever begins by itself. The person's own wish is tried at once. */
export function waitsForRoom(what: Large, account: string): boolean {
  const age = getAccurateTime() - REFUSED_AT[what].of(account).get();
  const isWaiting = age >= 0 && age < WAITS_MS;
  // The page of the backup says so, and this may be another start.
  if (isWaiting) backupState.set({ serverFullFor: account });
  return isWaiting;
}
