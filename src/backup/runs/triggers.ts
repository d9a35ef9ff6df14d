/** What starts a backup: the app's coming and going, the phone's timer, the person, and his next phone. */
import { withDeadline } from "@/core/async/deadline";
import { createKeyedQueue } from "@/core/async/serial";
import { until } from "@/core/async/until";
import { isHeldForPin } from "@/core/changedPin";
import { inBackground, tolerate } from "@/core/debugLog";
import { LAST_BACKUP_MS } from "@/wire/socket/moving";
import { backupAccount } from "../account";
import { type BackupRunProgress, type BackupRunStep, backupState } from "../backupState";
import { ensureBucketSession } from "../bucket/session";
import { waitsForSpace } from "../bucket/space";
import { sweepVemmoExports } from "../companion/exports";
import { uploadPendingChangesNow } from "../journal/upload";
import { fetchBackupSettings } from "../keys/serverSettings";
import { onPinChanged } from "../keys/service";
import { flushDebugMirror, qlog } from "../log";
import { watchNetworkForMedia } from "../media/network";
import { startBackgroundMediaQueue, stopBackupMediaQueue } from "../media/queue";
import { countPendingMediaUpload, resumeMediaUploadWatch } from "../media/reports";
import { runRetentionIfDue } from "../media/retention";
import { tidyUpOlderRestore } from "../olderBackup/restore";
import { retryPendingPurges } from "../purge/purge";
import { applyMissedPendingChanges } from "../restore/replay";
import { resumeRestoreIfIncomplete } from "../restore/sequence";
import { getBackupSecretKey } from "../secretKey";
import { armBackupScheduler, isBackupEnabled, isVemmoDestination } from "../settings";
import { hasFleeting, hasNews } from "../snapshot/build";
import { RestoreOfferStore } from "../state/offerStore";
import {
  type BackupOutcome,
  type BackupRunResult,
  isBackupDue,
  isRunInProgress,
  reconcileInterruptedRun,
} from "../state/runs";
import { BEFORE_MOVE, leaveFilesToQueue, performBackupRun } from "./run";

const SCHEDULED_RUN_TIMEOUT_MS = 30 * 60_000;
const SCHEDULED_DUE_SLACK_MS = 10 * 60_000;
/** Wakes of a phone's test tools run at once. */
const TEST_SOURCE = "android-test";

/** The change journal has grown too long, and only a backup shortens it. */
let isRunForced = false;

export function forceRun(reason: string): void {
  qlog("run: asked for by the change journal —", reason);
  isRunForced = true;
  inBackground("Backing up", runBackupIfDue("oversized pending-changes journal"));
}

function takeForcedRun(): boolean {
  const isForced = isRunForced;
  isRunForced = false;
  return isForced;
}

/** What was left unfinished, whether or not a backup is due. */
function tidyUp(): void {
  inBackground("Repeating purges", retryPendingPurges());
  inBackground("Renewing the backup's keys", onPinChanged());
  inBackground("Sweeping the companion app's copies", sweepVemmoExports());
  inBackground("Sweeping what an older restore has left", tidyUpOlderRestore());
  inBackground("Taking up the upload of media", resumeMediaUploadWatch());
  inBackground("Taking up a restore", resumeRestoreIfIncomplete());
}

function bringUpToDate(account: string, reason: string): void {
  watchNetworkForMedia();
  inBackground("Uploading the backup journal", uploadPendingChangesNow(account, reason));
}

/** Resolves with whether a backup was made. */
export async function runBackupIfDue(source: string): Promise<boolean> {
  tidyUp();
  const account = backupAccount();
  if (!account || !isBackupEnabled(account) || isRunInProgress()) return false;
  if (RestoreOfferStore.getPending(account)) {
    qlog("run: held — the restore offer is still waiting on the user");
    return false;
  }
  armBackupScheduler(account);
  if (backupState.get().backupNoForegroundRun) return false;
  bringUpToDate(account, `app trigger (${source})`);
  inBackground("Taking up the upload of media", startBackgroundMediaQueue(account, "resume"));
  inBackground("Repeating missed changes", applyMissedPendingChanges(account));
  const isWanted = isBackupDue(account) || takeForcedRun();
  if (!isWanted || waitsForSpace("snapshot", account)) {
    inBackground("Sorting out media of the backup", runRetentionIfDue(account));
    return false;
  }
  return (await performBackupRun(account, source)).ok;
}

const refused = (outcome: BackupOutcome) => ({ ok: false, outcome });

async function runScheduled(source: string): Promise<BackupRunResult> {
  const account = backupAccount();
  if (!account) return refused("no-user");
  if (!isBackupEnabled(account)) return refused("not-enabled");
  if (RestoreOfferStore.getPending(account)) return refused("restore-pending");
  reconcileInterruptedRun(account);
  if (isRunInProgress()) return refused("busy");
  const isTimely = isBackupDue(account, SCHEDULED_DUE_SLACK_MS);
  if (source !== TEST_SOURCE && (!isTimely || waitsForSpace("snapshot", account))) {
    await runRetentionIfDue(account);
    return refused("not-due");
  }
  const isOnline =
    isVemmoDestination(account) || (await ensureBucketSession(`scheduled(${source})`, account));
  if (!isOnline) return refused("no-session");
  // Backup may have been switched on since the app was opened, and its files may have to wait for Wi-Fi.
  watchNetworkForMedia();
  inBackground("Repeating purges", retryPendingPurges());
  const running = performBackupRun(account, source);
  const run = tolerate("A scheduled backup", running, refused("failed"));
  // A backup that takes longer goes on, and holds off the next.
  return withDeadline(run, SCHEDULED_RUN_TIMEOUT_MS, "A backup").catch(() => refused("timed-out"));
}

export async function runScheduledBackup(source: string): Promise<BackupRunResult> {
  const result = await runScheduled(source);
  qlog(`scheduled(${source}):`, result.outcome);
  flushDebugMirror();
  return result;
}

/** At the person's wish, due or not. */
export async function runBackupNow(
  onStep?: (step: BackupRunStep) => void,
): Promise<BackupRunResult> {
  const account = backupAccount();
  if (!account) return refused("no-user");
  if (!isBackupEnabled(account)) return refused("not-enabled");
  if (isRunInProgress()) return refused("busy");
  bringUpToDate(account, "manual backup");
  const running = performBackupRun(account, "manual", onStep);
  return tolerate("A backup at the person's wish", running, refused("failed"));
}

const inTurn = createKeyedQueue();

const untilRun = (isSoFar: (run: BackupRunProgress) => boolean) =>
  until(backupState, ({ runProgress }) => isSoFar(runProgress), LAST_BACKUP_MS);

const untilRunEnds = () => untilRun(({ active }) => !active);

/** What follows the snapshot is files, which may take hours. */
const hasStoredSnapshot = ({ phase }: BackupRunProgress) =>
  phase === "media" || phase === "finishing" || phase === "done";

const untilSnapshotIsStored = () => untilRun((run) => !run.active || hasStoredSnapshot(run));

/** Resolves with whether there was something to store, and it is stored. */
async function storeNews(account: string): Promise<boolean> {
  // One that is under way may have begun before the last message.
  const isStored = await untilSnapshotIsStored();
  const isOn = isBackupEnabled(account) && !isVemmoDestination(account);
  if (!isStored || !isOn || RestoreOfferStore.getPending(account)) return false;
  if (waitsForSpace("snapshot", account) || !(await hasNews(account))) return false;
  leaveFilesToQueue();
  if (!(await untilRunEnds())) return false;
  await stopBackupMediaQueue(account);
  inBackground("A last backup", performBackupRun(account, BEFORE_MOVE));
  await untilSnapshotIsStored();
  return hasStoredSnapshot(backupState.get().runProgress);
}

/**
 * Whether nothing would be lost with this phone's messages. Files that nobody wanted in the backup would be, and perhaps
 * all of it where the account has another PIN by now: that opens the backup's key only once it was typed here.
 */
const isAllStored = async (account: string): Promise<boolean> =>
  !isHeldForPin() &&
  !(await hasNews(account)) &&
  !(await hasFleeting(account)) &&
  (await countPendingMediaUpload(account)).remaining === 0 &&
  // The one request that tells the backup of a new PIN may have been lost.
  (!getBackupSecretKey(account) || (await onPinChanged(account)));

/**
 * Another phone is about to take the account over, and finds there only what is stored. Resolves once that is all, or
 * nothing can be added, with whether it is all.
 */
export async function backUpBeforeMove(): Promise<boolean> {
  const account = backupAccount();
  const endsAt = performance.now() + LAST_BACKUP_MS;
  // It tells whether what was stored from here is still there.
  const settings = await fetchBackupSettings(account);
  let mayHaveMissed: boolean;
  do {
    mayHaveMissed = await inTurn(account, () => storeNews(account));
    // The next message's backup doesn't wait for the files of this one.
    await untilRunEnds();
    // Something may have come in meanwhile, be it only word that a friend's phone has a message.
  } while (mayHaveMissed && performance.now() < endsAt);
  return settings !== undefined && isAllStored(account);
}
