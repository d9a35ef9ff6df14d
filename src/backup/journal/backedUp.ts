/** What this phone takes for backed up. */
import { inBackground, tolerate } from "@/core/debugLog";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { getAccurateTime } from "@/core/time/clock";
import { clearPendingChanges, dropChangesAlreadyInBackup } from "./file";
import { clearMediaLedger } from "./ledger";

const OF_THE_DATA = [
  "lastSuccessAt",
  "successReported",
  "lastRowCount",
  "lastState",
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
  await Promise.all([
    tolerate("Clearing the change journal", clearPendingChanges(account)),
    tolerate("Clearing the media ledger", clearMediaLedger(account)),
  ]);
}

export interface StoredBackup {
  /** The rows of all the snapshot's tables. A copy for the companion app isn't judged by them. */
  rows?: number;
  /** As `BackupSnapshot` has it, and not for such a copy either. */
  state?: number;
  /** How many lines of the change journal the snapshot already contains. */
  journalLines: number;
}

/** The stored backup is this phone's from now on. */
export function markBackupSucceeded(account: string, stored: StoredBackup): void {
  const { rows, state, journalLines } = stored;
  if (rows !== undefined) backupPrefs.lastRowCount.of(account).set(rows);
  if (state !== undefined) backupPrefs.lastState.of(account).set(state);
  backupPrefs.lastSuccessAt.of(account).set(getAccurateTime());
  backupPrefs.othersBackupAt.of(account).set(0);
  const dropped = dropChangesAlreadyInBackup(account, journalLines);
  inBackground("Trimming the change journal", dropped);
}
