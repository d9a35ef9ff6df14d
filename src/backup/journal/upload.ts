import { delay } from "@/core/async/deadline";
import { createSharedRuns } from "@/core/async/serial";
import { inBackground } from "@/core/debugLog";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { device } from "@/device";
import { isBackupUndecided } from "../decision";
import { qlog } from "../log";
import { isVemmoDestination } from "../settings";
import { isPurgeOwed } from "../state/pendingPurges";
import { untilPurged } from "../state/untilPurged";
import { copyJournal, getPendingChangesFilePath } from "./file";

/** Stores the copy at the path where a restore finds it; resolves with whether it is stored. */
export type PendingChangesUploader = (account: string, path: string) => Promise<boolean>;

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

async function upload(account: string, store: PendingChangesUploader): Promise<void> {
  const purged = untilPurged(account);
  const progress = progressOf(account);
  const path = getPendingChangesFilePath(account);
  const { size = 0, modified } = (await device.files.stat(path)) ?? {};
  const state = `${size} ${modified} ${isVemmoDestination(account)}`;
  // An upload is asked for whenever the app is opened, and a month's changes are megabytes.
  if (state === progress.stored) return;
  const gap = size > LARGE_BYTES ? LARGE_QUIET_GAP_MS : QUIET_GAP_MS;
  const wait = progress.lastAttemptAt + gap - performance.now();
  if (wait > 0) return inBackground("Uploading the backup journal", putOff(account, wait));
  if (
    size > OVERSIZED_BYTES &&
    performance.now() - progress.lastFullRequestAt > FULL_BACKUP_GAP_MS
  ) {
    progress.lastFullRequestAt = performance.now();
    requestFullBackup(`journal is ${size} bytes`);
  }

  const copy = `${path}.sending`;
  const count = progress.unsentChanges;
  if (!(await copyJournal(account, copy))) return;
  try {
    if (purged.aborted) return;
    if (await store(account, copy)) {
      progress.unsentChanges -= count;
      progress.stored = state;
    }
    progress.lastAttemptAt = performance.now();
  } finally {
    await device.files.remove(copy);
  }
}

/** Whether a snapshot lies there that this phone's journal belongs to. */
function hasPlace(account: string): boolean {
  // The stored one has a journal of its own, which this phone's may not replace.
  if (isBackupUndecided(account)) return false;
  // A restore has still to fetch the journal that lies there.
  if (backupPrefs.replayOwedSince.of(account).isStored()) return false;
  // What the server holds is about to go, and the journal would stay behind.
  return isVemmoDestination(account) || !isPurgeOwed(account);
}

/**
 * Puts the journal beside the snapshot that it belongs to. A caller that asks during an upload
 * waits for that one.
 */
export async function uploadPendingChangesNow(account: string, reason: string): Promise<void> {
  if (!uploader || !account || !hasPlace(account)) return;
  const store = uploader;
  await sharedRun(account, () => {
    qlog("journal: uploading —", reason);
    return upload(account, store);
  });
}

export function countUnsent(account: string, changes: number): void {
  const progress = progressOf(account);
  progress.unsentChanges += changes;
  if (progress.unsentChanges < CHANGES_TO_UPLOAD) return;
  const reason = `every ${CHANGES_TO_UPLOAD} changes`;
  inBackground("Uploading the backup journal", uploadPendingChangesNow(account, reason));
}
