/** The change journal, as the database reports to it. */
import { inBackground } from "@/core/debugLog";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import type { SqlParam } from "@/device";
import { backupAccount } from "../account";
import { getBackupSecretKey } from "../secretKey";
import { isBackupEnabled } from "../settings";
import { RestoreOfferStore } from "../state/offerStore";
import { isRunInProgress, mayBeTakenIn } from "../state/runs";
import { appendChange, clearPendingChanges } from "./file";
import { countUnsent, notePressing } from "./upload";

/** Counted since the app started, for anybody who looks into a journal that misses something. */
export const session = { saved: 0, bytes: 0, savedByKind: {}, skipped: {} };

function count(counts: Record<string, number>, name: string): void {
  counts[name] = (counts[name] ?? 0) + 1;
}

/** Whether there is a backup to bring up to date. The first may be on its way. */
function hasBackup(account: string): boolean {
  if (!isBackupEnabled(account)) return false;
  if (backupPrefs.lastSuccessAt.of(account).get() === 0 && !isRunInProgress()) return false;
  const generation = backupPrefs.enabledAt.of(account).get();
  const known = backupPrefs.pendingGeneration.of(account);
  if (generation !== known.get()) {
    // Backup has been switched on anew, so the lines belong to a snapshot that is gone.
    known.set(generation);
    inBackground("Clearing the change journal", clearPendingChanges(account));
  }
  return true;
}

/** A message goes, or leaves a tombstone. */
const ERASES = /^\s*DELETE|\bisMsgDeleted = /i;
const EDITS = /\bedited = /i;
/** An own message has left. Its time is the last value. */
const LEAVES = /\bisLastMessageSent = /i;

/** Whether the stored backup may have a message that has just left as one that still waits. */
function isAwaited(account: string, sql: string, params: readonly SqlParam[]): boolean {
  if (!LEAVES.test(sql)) return false;
  const writtenAt = Number(params.at(-1));
  return mayBeTakenIn(writtenAt) || writtenAt <= backupPrefs.lastSuccessAt.of(account).get();
}

/** Hears of each statement that has changed messages in a way that others than this phone can tell. */
export async function savePendingChange(
  sql: string,
  params: readonly SqlParam[] = [],
): Promise<void> {
  const account = backupAccount();
  if (!account || !hasBackup(account)) return;
  // Another account on this phone has a journal of its own.
  const isOwn = params.includes(account) || sql.includes(account);
  const key = getBackupSecretKey(account);
  if (!isOwn) return count(session.skipped, "no account in query");
  if (!key) return count(session.skipped, "no key yet");
  // That may last for months, and only a backup shortens the journal. The next one has the changed rows whole.
  if (RestoreOfferStore.isPutOff(account) && !ERASES.test(sql)) {
    return count(session.skipped, "restore put off");
  }

  count(session.savedByKind, `messages ${sql.trim().slice(0, 6).toUpperCase()}`);
  if (ERASES.test(sql) || EDITS.test(sql) || isAwaited(account, sql, params)) notePressing(account);
  const { changes, bytes } = await appendChange(account, key, sql, params);
  session.saved += changes;
  session.bytes += bytes;
  countUnsent(account, changes);
}
