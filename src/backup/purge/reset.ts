import { inBackground } from "@/core/debugLog";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { getAccurateTime } from "@/core/time/clock";
import { clearPendingChanges } from "../journal/file";
import { clearMediaLedger } from "../media/ledger";

const OF_THE_DATA = [
  "lastSuccessAt",
  "successReported",
  "lastRowCount",
  "shrankSeenAt",
  "snapshotRefusedAt",
  "mediaRefusedAt",
  "runState",
  "runFailures",
  "pendingGeneration",
  "mediaUploadedUntil",
  "retentionLastRunAt",
  "highOrphansSince",
  "restoreState",
  "restoreSource",
  "restoreSourceDir",
  "restoredAt",
] as const;

/** Forgets what was backed up and when, so that all of it is due again. Settings and keys stay. */
export function resetBackupDataKeepingSettings(account: string): void {
  for (const name of OF_THE_DATA) backupPrefs[name].of(account).remove();
  backupPrefs.enabledAt.of(account).set(getAccurateTime());
  forgetChangesAndMedia(account);
}

export function forgetChangesAndMedia(account: string): void {
  inBackground("Clearing the change journal", clearPendingChanges(account));
  inBackground("Clearing the media ledger", clearMediaLedger(account));
}
