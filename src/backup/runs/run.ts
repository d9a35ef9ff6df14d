/** One backup of an account, from its keys to the server's thanks. */

import { inBackground } from "@/core/debugLog";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { getAccurateTime } from "@/core/time/clock";
import { whenIdle } from "@/core/time/idle";
import { isErasureDue } from "@/services/erasing/deadline";
import { eitherSignal } from "@/wire/signals";
import { accountSwitchedAway } from "../account";
import { type BackupRunStep, backupState } from "../backupState";
import { ensureBackupBucketFolder, waitForBucketSession } from "../bucket/session";
import { forgetServerFull } from "../bucket/space";
import { uploadBackupFile } from "../bucket/transfer";
import { runLocalMirrorPass } from "../companion/mirror";
import { isBackupUndecided } from "../decision";
import { markBackupSucceeded } from "../journal/backedUp";
import { storeOwnBackup } from "../keys/adoptSettings";
import { isLocalKeyMode } from "../keys/requests";
import { fetchBackupSettings, saveBackupSettings } from "../keys/serverSettings";
import { prepareBackupKeys, resolveEnablePath } from "../keys/service";
import { flushDebugMirror, qlog } from "../log";
import { startBackgroundMediaQueue } from "../media/queue";
import { reportBackupComplete, watchMediaUpload } from "../media/reports";
import { isMediaRestoreRunning } from "../media/restore";
import { lookForGone } from "../media/restorePass";
import { runRetentionIfDue } from "../media/retention";
import { uploadPendingMedia } from "../media/upload";
import { areEarlyPurgesOver, endPurgesOf } from "../purge/purge";
import { applyMissedPendingChanges } from "../restore/replay";
import { getBackupSecretKey } from "../secretKey";
import { isVemmoDestination, switchBackupOffHere } from "../settings";
import { type BackupSnapshot, buildBackupDatabase, pruneOldBackups } from "../snapshot/build";
import { askWhetherHeld } from "../state/heldForPin";
import { RestoreOfferStore } from "../state/offerStore";
import { isDbRestoreInFlight } from "../state/restore";
import {
  type BackupOutcome,
  type BackupRunResult,
  beginRun,
  endRun,
  isRunInProgress,
  logBackupState,
  publishRunProgress,
  reconcileInterruptedRun,
  setRunPhase,
} from "../state/runs";
import { untilPurged } from "../state/untilPurged";
import { countRows, isSnapshotSuspiciouslySmall } from "./plausible";

/** Media are still coming back, and the person looks around. */
const QUIET_AFTER_RESTORE_MS = 10 * 60_000;
/** So many rows fewer than last time have left media behind that nobody needs. */
const RETENTION_TRIGGER = 500;

/** The source of a run ahead of a move to another phone: what that doesn't find stored may be lost. */
export const BEFORE_MOVE = "another phone signs in";

type OnStep = (step: BackupRunStep) => void;

interface Run {
  account: string;
  source: string;
  report: OnStep;
  /** Aborted when the backup is to go: nothing may be stored after that. */
  purged: AbortSignal;
}

function offerAgain(account: string): BackupOutcome {
  if (!RestoreOfferStore.getPending(account)) RestoreOfferStore.remember({ routeName: "messages" });
  return "held";
}

/**
 * The PIN may open the key by now. Otherwise the person decides: by the old recovery phrase, or by
 * a new one.
 */
async function findKey(account: string): Promise<BackupOutcome | undefined> {
  if (isLocalKeyMode()) return (await prepareBackupKeys()) ? undefined : "failed";
  switch (await resolveEnablePath(account)) {
    case "ready":
      return undefined;
    case "error":
      return "failed";
    case "needs-phrase":
      return offerAgain(account);
    case "fresh":
      switchBackupOffHere(account);
      return "not-enabled";
  }
}

/** Why the run may not even begin. */
async function standDown({ account, source }: Run): Promise<BackupOutcome | undefined> {
  if (isErasureDue(account)) {
    qlog(`backup run(${source}): STANDING DOWN — the chats are being erased`);
    return "held";
  }
  const isLast = source === BEFORE_MOVE;
  if (isDbRestoreInFlight(account) || (isMediaRestoreRunning() && !isLast)) {
    qlog(`backup run(${source}): STANDING DOWN — a restore is still running`);
    return "held";
  }
  const isWanted = isLast || source === "manual";
  const sinceRestore = getAccurateTime() - backupPrefs.restoredAt.of(account).get();
  if (!isWanted && sinceRestore >= 0 && sinceRestore < QUIET_AFTER_RESTORE_MS) {
    qlog(`backup run(${source}): STANDING DOWN — a restore finished a moment ago`);
    return "held";
  }
  return getBackupSecretKey(account) ? undefined : findKey(account);
}

/**
 * The stored backup may be all that is left of the person's history. Unless this phone has all of
 * it, it stays until the person has restored it or given it up.
 */
async function mayReplaceBackup({ account, source }: Run): Promise<BackupOutcome | undefined> {
  if (await askWhetherHeld(account)) return "held";
  // What a purge that is called off has spared counts as lost here, as the server's settings then say.
  if (!(await areEarlyPurgesOver(account))) return "failed";
  if (!(await fetchBackupSettings(account))) return "failed";
  // A backup under any other key than the stored one opens nowhere else.
  const refusal = await findKey(account);
  if (refusal) return refusal;
  if (!isBackupUndecided(account)) {
    // A snapshot without these changes would bring back what they erase.
    await applyMissedPendingChanges(account);
    return backupPrefs.replayOwedSince.of(account).isStored() ? "failed" : undefined;
  }
  qlog(`backup run(${source}): HELD — the stored backup waits for the person's decision`);
  return offerAgain(account);
}

/** Resolves with what has been stored, or with why nothing was. */
async function storeSnapshot(run: Run): Promise<BackupSnapshot | BackupOutcome> {
  const { account, source, report, purged } = run;
  const isReady =
    (await waitForBucketSession(`backup run(${source})`, account)) &&
    (await ensureBackupBucketFolder(account));
  if (!isReady) {
    qlog(`backup run(${source}): ABORTED before the build — no bucket session or folder`);
    return "failed";
  }
  const refusal = await mayReplaceBackup(run);
  if (refusal) return refusal;

  setRunPhase(account, "database");
  report({ phase: "database", current: 0, total: 1 });
  const snapshot = await buildBackupDatabase(account);
  if (typeof snapshot !== "object") return snapshot ?? "failed";
  if (accountSwitchedAway(account)) {
    qlog(`backup run(${source}): ABORTED — the account changed during the build`);
    return "account-changed";
  }
  const rows = countRows(snapshot.counts);
  if (rows === 0 && backupPrefs.lastRowCount.of(account).get() === 0) return "nothing-yet";
  if (isSnapshotSuspiciouslySmall(account, rows)) return "held";

  setRunPhase(account, "uploading");
  report({ phase: "uploading", current: 0, total: 1 });
  await endPurgesOf(account, purged);
  const isStored = await storeOwnBackup(account, () =>
    uploadBackupFile(snapshot.path, account, purged),
  );
  if (purged.aborted) return "not-enabled";
  if (!isStored) {
    qlog(`backup run(${source}): upload FAILED, last_success_at left unchanged — will retry`);
    return backupState.get().serverFullFor === account ? "server-full" : "failed";
  }
  return snapshot;
}

let sendingFiles = new AbortController();

/** A run that has stored its snapshot leaves the rest of its files to the queue, and ends. */
export const leaveFilesToQueue = () => sendingFiles.abort();

async function sendMedia({ account, report, purged }: Run): Promise<void> {
  setRunPhase(account, "media");
  sendingFiles = new AbortController();
  await uploadPendingMedia(account, report, eitherSignal(purged, sendingFiles.signal));
  if (purged.aborted) return;
  setRunPhase(account, "finishing");
  backupPrefs.runFailures.of(account).remove();
  report({ phase: "finishing", current: 0, total: 1 });
  const left = await startBackgroundMediaQueue(account);
  const rest = left > 0 ? watchMediaUpload(account) : reportBackupComplete(account);
  inBackground("Completing a backup", rest);
}

async function backUpToCloud(run: Run): Promise<BackupOutcome> {
  const { account, source, report } = run;
  const stored = await storeSnapshot(run);
  if (typeof stored === "string") return stored;

  // Nothing that was stored from here before is sure to be there still.
  const isAfresh = !backupPrefs.lastState.of(account).isStored();
  if (isAfresh && !(await lookForGone(account))) return "failed";
  const rows = countRows(stored.counts);
  const dropped = backupPrefs.lastRowCount.of(account).get() - rows;
  const { state, journalLines } = stored;
  markBackupSucceeded(account, { rows, state, journalLines });
  report({ phase: "uploading", current: 1, total: 1 });
  await sendMedia(run);
  if (run.purged.aborted) return "not-enabled";
  report({ phase: "done", current: 1, total: 1 });
  whenIdle(() =>
    inBackground(
      "Sorting out media of the backup",
      runRetentionIfDue(account, dropped >= RETENTION_TRIGGER),
    ),
  );
  inBackground(
    "Switching backup on at the server",
    saveBackupSettings({ isEnabled: true }, account),
  );
  qlog(`backup run(${source}): COMPLETE`, stored.counts);
  return "done";
}

async function backUp(run: Run): Promise<BackupRunResult> {
  const { account, source, report, purged } = run;
  logBackupState(`run:${source}`, account);
  setRunPhase(account, "preparing", source);
  if (isVemmoDestination(account)) return runLocalMirrorPass(account, source, report, purged);
  const outcome = await backUpToCloud(run);
  return { ok: outcome === "done", outcome };
}

/** Rejects only for a fault. Whatever ends the run, the last good backup is whole. */
export async function performBackupRun(
  account: string,
  source: string,
  onStep?: OnStep,
): Promise<BackupRunResult> {
  if (isRunInProgress()) return { ok: false, outcome: "busy" };
  const report: OnStep = (step) => {
    publishRunProgress({ ...step, active: true, quon: account });
    onStep?.(step);
  };
  const run = { account, source, report, purged: untilPurged(account) };
  report({ phase: "preparing", current: 0, total: 1 });
  try {
    const refusal = await standDown(run);
    if (refusal) return { ok: false, outcome: refusal };
    reconcileInterruptedRun(account);
    if (!beginRun(account)) return { ok: false, outcome: "busy" };
    forgetServerFull(account);
    try {
      return await backUp(run);
    } finally {
      await pruneOldBackups(account);
      endRun(account);
      flushDebugMirror();
    }
  } finally {
    publishRunProgress({ ...backupState.get().runProgress, active: false });
  }
}
