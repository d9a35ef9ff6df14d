/** How far the upload of an account's media is, for its person and, once it is done, for the server. */
import { logFailure } from "@/core/debugLog";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { accountSwitchedAway, backupAccount } from "../account";
import { backupState, type MediaUploadProgress } from "../backupState";
import { getBackupBucketFolder } from "../bucket/session";
import { isSettledInLedger, readMediaLedger } from "../journal/ledger";
import { reportBackupSuccess } from "../keys/serverSettings";
import {
  getLastBackupAt,
  isBackupEnabled,
  isBackupMediaIncluded,
  isVemmoDestination,
} from "../settings";
import { isMediaRestorePending } from "../state/restore";
import { queueState, readUnsettledManifest, startBackgroundMediaQueue } from "./queue";
import { takeBackIncludedMedia } from "./retention";
import { collectExportableMedia } from "./rows";

export interface PendingMedia {
  total: number;
  done: number;
  remaining: number;
}

export async function countPendingMediaUpload(given?: string): Promise<PendingMedia> {
  const account = backupAccount(given);
  if (!account) return { total: 0, done: 0, remaining: 0 };
  try {
    const [files, ledger] = await Promise.all([
      collectExportableMedia(account),
      readMediaLedger(account),
    ]);
    const done = files.filter(({ remoteName }) => isSettledInLedger(ledger, remoteName)).length;
    return { total: files.length, done, remaining: files.length - done };
  } catch (error) {
    logFailure("Counting the media to upload", error);
    return { total: 0, done: 0, remaining: 0 };
  }
}

export const getMediaUploadProgress = (): MediaUploadProgress => backupState.get().mediaUpload;

/** Tells the server of the account's last backup, once. */
export async function reportBackupComplete(account: string): Promise<void> {
  const last = getLastBackupAt(account);
  const reported = backupPrefs.successReported.of(account);
  if (last === 0 || reported.get() >= last) return;
  if (await reportBackupSuccess(account)) reported.set(last);
}

/** Resolves when nothing is on its way any more. */
function followQueue(account: string, done: number): Promise<void> {
  const counted = queueState.get()?.settled ?? 0;
  return new Promise((resolve) => {
    function look(): void {
      const state = queueState.get();
      if (state?.account !== account) {
        stop();
        resolve();
        return;
      }
      const current = done + state.settled - counted;
      const mediaUpload = { active: true, current, total: current + state.left, quon: account };
      backupState.set({ mediaUpload });
    }
    const stop = queueState.subscribe(look);
    look();
  });
}

let isWatching = false;

/** Follows the queue to its end, and reports the backup complete when nothing is left. */
export async function watchMediaUpload(account: string): Promise<void> {
  if (isWatching) return;
  isWatching = true;
  try {
    const { done } = await countPendingMediaUpload(account);
    await followQueue(account, done);
    const { remaining } = await countPendingMediaUpload(account);
    if (remaining === 0 && !accountSwitchedAway(account)) await reportBackupComplete(account);
  } catch (error) {
    logFailure("Following the upload of media", error);
  } finally {
    isWatching = false;
    backupState.set({ mediaUpload: { ...getMediaUploadProgress(), active: false } });
  }
}

/** For files that belong to the backup from now on: they don't wait for the next one. */
export async function uploadIncludedMedia(account: string): Promise<void> {
  // The first backup brings these files along.
  if (getLastBackupAt(account) === 0) return;
  await takeBackIncludedMedia(account);
  if (await startBackgroundMediaQueue(account)) await watchMediaUpload(account);
}

/** Goes on with what was left, or makes up for a report that the server hasn't had. */
export async function resumeMediaUploadWatch(): Promise<void> {
  const account = backupAccount();
  if (!account || !isBackupEnabled(account) || !isBackupMediaIncluded(account)) return;
  if (isMediaRestorePending(account) || isVemmoDestination(account)) return;
  if (!getBackupBucketFolder(account)) return;
  try {
    const isDone = (await readUnsettledManifest(account)).length === 0;
    if (isDone) await reportBackupComplete(account);
    else if (await startBackgroundMediaQueue(account, "resume")) await watchMediaUpload(account);
  } catch (error) {
    logFailure("Taking up the upload of media", error);
  }
}
