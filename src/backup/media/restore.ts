/** Brings an account's files back, while the person reads the messages that name them. */
import { showMessage } from "@/core/alerts";
import { inBackground, logFailure } from "@/core/debugLog";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { translateText } from "@/core/texts";
import { device } from "@/device";
import { backupAccount } from "../account";
import { ensureBackupBucketFolder, waitForBucketSession } from "../bucket/session";
import { getRestoreSource, isMediaRestorePending } from "../state/restore";
import { type MediaSource, restoreStagingFolder } from "./fetch";
import { startBackgroundMediaQueue } from "./queue";
import { restoreMediaFromBackup } from "./restorePass";
import { getMediaRestoreProgress, publishMediaProgress } from "./restoreProgress";

const MEDIA_RESTORE_MAX_PASSES = 3;

async function findSource(account: string, given: MediaSource): Promise<MediaSource | undefined> {
  if (given.vemmoFolder !== undefined) return given.vemmoFolder ? given : undefined;
  if (!(await waitForBucketSession("restore media", account))) return undefined;
  const bucketFolder = given.bucketFolder ?? (await ensureBackupBucketFolder(account));
  return bucketFolder ? { bucketFolder } : undefined;
}

/** Another pass follows at once, as long as each brings some files and leaves others. */
async function runPasses(account: string, given: MediaSource): Promise<boolean> {
  for (let pass = 1; pass <= MEDIA_RESTORE_MAX_PASSES; pass++) {
    // A session may run out in between.
    const source = await findSource(account, given);
    if (!source) return false;
    const { restored, retryable, isDiskFull } = await restoreMediaFromBackup(account, source);
    if (isDiskFull) showMessage(translateText("TRANSFER_DISK_FULL"));
    if (isDiskFull || !isMediaRestorePending(account) || !retryable || !restored) break;
  }
  return true;
}

/** Where the messages came from, their files lie too. */
function sourceOf(account: string): MediaSource {
  const { kind, dir } = getRestoreSource(account);
  return kind === "vemmo" ? { vemmoFolder: dir } : {};
}

/** Another account may have been added meanwhile, and have found this in its way. */
function startForPresent(before: string): void {
  const account = backupAccount();
  if (account === before || !isMediaRestorePending(account)) return;
  inBackground("Restoring media", startMediaRestore(account));
}

let isRunning = false;

export const isMediaRestoreRunning = (): boolean => isRunning;

/** For what a kill has left: its messages may have been erased since, or the whole restore been given up. */
export async function sweepMediaRestore(): Promise<void> {
  if (!isRunning) await device.files.remove(restoreStagingFolder());
}

/**
 * Resolves with false when it runs already or could not begin; what is owed then waits for the next
 * start, or for the end of another account's.
 */
export async function startMediaRestore(
  account: string,
  source: MediaSource = sourceOf(account),
): Promise<boolean> {
  if (isRunning) return false;
  isRunning = true;
  const restoredAt = backupPrefs.restoredAt.of(account);
  try {
    for (;;) {
      const begun = restoredAt.get();
      const hasBegun = await runPasses(account, source);
      // What another restore has brought meanwhile, these passes didn't look for.
      if (!hasBegun || restoredAt.get() === begun || !isMediaRestorePending(account))
        return hasBegun;
    }
  } catch (error) {
    logFailure("Restoring media", error);
    return false;
  } finally {
    isRunning = false;
    publishMediaProgress({ ...getMediaRestoreProgress(), active: false, quon: account }, true);
    startForPresent(account);
    if (!isMediaRestorePending(account)) await startBackgroundMediaQueue(account, "resume");
  }
}
