/*
 * Takes an account's backup bookkeeping back to its beginning while its settings and keys stay.
 * Preferences about the data go first, then the change journal and the media ledger.
 */
import { tolerate } from "@/core/debugLog";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { getAccurateTime } from "@/core/time/clock";
import { clearPendingChanges } from "../journal/file";
import { clearMediaLedger } from "../media/ledger";

/**
 * A purge sets givenUpAt before it comes here, and lastDecisionOn still needs that once restoredAt
 * is gone, so it isn't listed.
 */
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
export async function resetBackupDataKeepingSettings(account: string): Promise<void> {
  for (const name of OF_THE_DATA) backupPrefs[name].of(account).remove();
  backupPrefs.enabledAt.of(account).set(getAccurateTime());
  await forgetChangesAndMedia(account);
}

/** Never rejects. */
export async function forgetChangesAndMedia(account: string): Promise<void> {
  // Each is tolerated by itself, so one failing doesn't undo the other.
  await Promise.all([
    tolerate("Clearing the change journal", clearPendingChanges(account)),
    tolerate("Clearing the media ledger", clearMediaLedger(account)),
  ]);
}
