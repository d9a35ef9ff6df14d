import { backupPrefs } from "@/core/prefs/backupPrefs";
import { getAccurateTime } from "@/core/time/clock";
import { qlog } from "../log";

/** A smaller history may well lose nearly all of itself in a day. */
const LEAST_ROWS_BEFORE = 200;
const LEAST_SHARE = 0.05;
const HELD_FOR_MS = 24 * 60 * 60_000;

export const countRows = (counts: Readonly<Record<string, number>>): number =>
  Object.values(counts).reduce((sum, count) => sum + count, 0);

/**
 * A history that has all but vanished is more likely a fault than the person's wish, so it doesn't take
 * the place of a good backup for a day.
 */
export function isSnapshotSuspiciouslySmall(account: string, rows: number): boolean {
  const before = backupPrefs.lastRowCount.of(account).get();
  const seenAt = backupPrefs.shrankSeenAt.of(account);
  const isSharp = before >= LEAST_ROWS_BEFORE && rows < before * LEAST_SHARE;
  if (rows > 0 && !isSharp) {
    seenAt.remove();
    return false;
  }
  const now = getAccurateTime();
  const seen = seenAt.get();
  if (seen === 0 || seen > now) {
    seenAt.set(now);
    qlog("backup: REFUSING to upload — the snapshot shrank sharply", { rows, before });
    return true;
  }
  if (now - seen < HELD_FOR_MS) return true;
  seenAt.remove();
  return false;
}
