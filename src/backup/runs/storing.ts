/** Puts a copy of the journal beside the snapshot, where a restore looks for it. */
import { inBackground, logFailure } from "@/core/debugLog";
import { device } from "@/device";
import { getBackupBucketFolder } from "../bucket/session";
import { putToBackupBucket } from "../bucket/transfer";
import { announceLocalMirror, patchMirrorTrailEntry } from "../companion/mirrorIndex";
import { vemmoExportDir } from "../companionFolders";
import { isBackupUndecided } from "../decision";
import { sizeAt } from "../files";
import { fetchBackupSettings } from "../keys/serverSettings";
import { qlog } from "../log";
import { BACKUP_TRAIL_OBJECT } from "../names";
import { isVemmoDestination } from "../settings";
import { askWhetherHeld } from "../state/heldForPin";

/** Whole or not at all: the companion app may be reading. */
async function putIntoMirror(account: string, path: string): Promise<boolean> {
  const folder = vemmoExportDir(account);
  if (!folder) {
    qlog("pending mirror: ABORT — no shared container for", account);
    return false;
  }
  // A file is written aside and takes its name once it is whole.
  await device.files.copy(path, `${folder}/${BACKUP_TRAIL_OBJECT}`);
  await patchMirrorTrailEntry(account, await sizeAt(path));
  inBackground("Announcing the backup's journal", announceLocalMirror(account));
  return true;
}

/** The journal's uploader: resolves with whether the copy is stored. */
export async function uploadPendingChangesFile(
  account: string,
  path: string,
  purged: AbortSignal,
): Promise<boolean> {
  try {
    if (isVemmoDestination(account)) return await putIntoMirror(account, path);
    if (await askWhetherHeld(account)) return false;
    // Another phone may have stored a backup since this one last asked.
    if (!(await fetchBackupSettings(account)) || isBackupUndecided(account)) return false;
    const folder = getBackupBucketFolder(account);
    if (!folder) {
      qlog("pending upload: ABORT — no bucket folder for", account);
      return false;
    }
    const objectKey = `${folder}/${BACKUP_TRAIL_OBJECT}`;
    return (await putToBackupBucket(path, objectKey, "pending", account, purged)) !== undefined;
  } catch (error) {
    logFailure("Uploading the change journal", error);
    return false;
  }
}
