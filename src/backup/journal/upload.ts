import { delay } from "@/core/async/deadline";
import { createSharedRuns } from "@/core/async/serial";
import { inBackground } from "@/core/debugLog";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { device } from "@/device";
import { isErasureDue } from "@/services/erasing/deadline";
import { isBackupUndecided } from "../decision";
import { qlog } from "../log";
import { isVemmoDestination } from "../settings";
import { isPurgeOwed } from "../state/pendingPurges";
import { untilPurged } from "../state/untilPurged";
import { copyJournal, getPendingChangesFilePath, statJournal } from "./file";

/** Stores the copy at the path where a restore finds it, unless `purged`; resolves with whether it is stored. */
export type PendingChangesUploader = (
  account: string,
  path: string,
  purged: AbortSignal,
) => Promise<boolean>;

const CHANGES_TO_UPLOAD = 15;
const QUIET_GAP_MS = 30_000;
const LARGE_BYTES = 256 * 1024;
const LARGE_QUIET_GAP_MS = 600_000;
const OVERSIZED_BYTES = 5 * 1024 * 1024;
const FULL_BACKUP_GAP_MS = 1_800_000;

let uploader: PendingChangesUploader | undefined;
let requestFullBackup: (reason: string) => void = () => {};

export function setPendingChangesUploader(next: PendingChangesUploader): void {
  uploader = next;
}

export function setFullBackupRequester(next: (reason: string) => void): void {
  requestFullBackup = next;
}

/** The times hold for this run of the app alone: a phone's clock may be set back by weeks. */
interface Progress {
  /** Since the last upload that succeeded. */
  unsentChanges: number;
  /** Whether one of them can't wait: the next phone would show again what was taken back, or doubt what has left. */
  isPressing: boolean;
  lastAttemptAt: number;
  lastFullRequestAt: number;
  isPutOff: boolean;
  /** What the journal was, and where it went, when it was last stored. */
  stored?: string;
}

const progresses = new Map<string, Progress>();
const sharedRun = createSharedRuns<void>();

/** Each account has its own progress: an account that has just been left mustn't hold up the next. */
function progressOf(account: string): Progress {
  const progress = progresses.get(account) ?? {
    unsentChanges: 0,
    isPressing: false,
    lastAttemptAt: Number.NEGATIVE_INFINITY,
    lastFullRequestAt: Number.NEGATIVE_INFINITY,
    isPutOff: false,
  };
  progresses.set(account, progress);
  return progress;
}

async function putOff(account: string, ms: number): Promise<void> {
  const progress = progressOf(account);
  if (progress.isPutOff) return;
  progress.isPutOff = true;
  await delay(ms);
  progress.isPutOff = false;
  await uploadPendingChangesNow(account, "after the quiet gap");
}

async function upload(
  account: string,
  store: PendingChangesUploader,
  isAppLeft: boolean,
): Promise<void> {
  const purged = untilPurged(account);
  const progress = progressOf(account);
  const path = getPendingChangesFilePath(account);
  const { size = 0, modified } = (await statJournal(account)) ?? {};
  const state = `${size} ${modified} ${isVemmoDestination(account)}`;
  // An upload is asked for whenever the app is opened, and a month's changes are megabytes.
  if (state === progress.stored) return;
  const gap = size > LARGE_BYTES ? LARGE_QUIET_GAP_MS : QUIET_GAP_MS;
  const wait = progress.lastAttemptAt + gap - performance.now();
  if (wait > 0 && !(isAppLeft && progress.isPressing)) {
    return inBackground("Uploading the backup journal", putOff(account, wait));
  }
  if (
    size > OVERSIZED_BYTES &&
    performance.now() - progress.lastFullRequestAt > FULL_BACKUP_GAP_MS
  ) {
    progress.lastFullRequestAt = performance.now();
    requestFullBackup(`journal is ${size} bytes`);
  }

  const copy = `${path}.sending`;
  const { unsentChanges: count, isPressing } = progress;
  progress.isPressing = false;
  let isStored = false;
  try {
    if (!(await copyJournal(account, copy)) || purged.aborted) return;
    isStored = await store(account, copy, purged);
    progress.lastAttemptAt = performance.now();
    if (!isStored) return;
    progress.unsentChanges -= count;
    progress.stored = state;
    // Another such change has come since the copy was made.
    if (progress.isPressing) inBackground("Uploading the backup journal", putOff(account, gap));
  } finally {
    progress.isPressing ||= isPressing && !isStored;
    await device.files.remove(copy);
  }
}

/** Whether a snapshot lies there that this phone's journal belongs to. */
function hasPlace(account: string): boolean {
  // The stored one has a journal of its own, which this phone's may not replace.
  if (isBackupUndecided(account)) return false;
  // Chats may go from this phone alone, and the backup stay.
  if (isErasureDue(account)) return false;
  // A restore has still to fetch the journal that lies there.
  if (backupPrefs.replayOwedSince.of(account).isStored()) return false;
  // What the server holds is about to go, and the journal would stay behind.
  return isVemmoDestination(account) || !isPurgeOwed(account);
}

/**
 * Puts the journal beside the snapshot that it belongs to. A caller that asks during an upload
 * waits for that one.
 */
export async function uploadPendingChangesNow(
  account: string,
  reason: string,
  isAppLeft = false,
): Promise<void> {
  if (!uploader || !account || !hasPlace(account)) return;
  const store = uploader;
  await sharedRun(account, () => {
    qlog("journal: uploading —", reason);
    return upload(account, store, isAppLeft);
  });
}

/** Another phone may take the account over before the app is opened again. So nothing that presses waits any longer. */
export async function uploadAsAppIsLeft(account: string): Promise<void> {
  const upload = () => uploadPendingChangesNow(account, "the app is left", true);
  await upload();
  // It may have waited for one that had begun too early.
  if (progressOf(account).isPressing) await upload();
}

/** To be called before the change is written: the app may be left meanwhile. */
export function notePressing(account: string): void {
  progressOf(account).isPressing = true;
}

export function countUnsent(account: string, changes: number): void {
  const progress = progressOf(account);
  progress.unsentChanges += changes;
  const { isPressing, unsentChanges } = progress;
  if (!isPressing && unsentChanges < CHANGES_TO_UPLOAD) return;
  const reason = isPressing ? "a change can't wait" : `every ${CHANGES_TO_UPLOAD} changes`;
  inBackground("Uploading the backup journal", uploadPendingChangesNow(account, reason));
}
