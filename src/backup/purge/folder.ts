/** An account's folder on the server, and how it is emptied. */
import { DeadlineError, withDeadline } from "@/core/async/deadline";
import { tolerate } from "@/core/debugLog";
import { device } from "@/device";
import { textFrom } from "@/wire/fields";
import { listFrom, recordFrom } from "@/wire/json";
import { BACKUP_DB_OBJECT } from "@/wire/objects";
import { backupAccount } from "../account";
import { deleteBackupObjects } from "../bucket/deletion";
import { getBackupBucketFolder } from "../bucket/session";
import { textAt } from "../files";
import { readMediaLedger } from "../journal/ledger";
import { BACKUP_MEDIA_FOLDER, mediaObjectName } from "../media/containers";
import { deleteManifestPath, deletionInTurn } from "../media/retention";
import { BACKUP_EXTRA_OBJECT, BACKUP_TRAIL_OBJECT } from "../names";
import { MOST_ATTEMPTS, type Purge } from "../state/pendingPurges";

/** Short, since somebody looks at a switch or a spinner. */
const WATCHED_MS = 10_000;

/** An account that stays has its folder's name from the session. */
export const folderOf = ({ quon, folder }: Purge): string =>
  folder || getBackupBucketFolder(quon) || "";

/** The folder is emptied anyway. The list also names objects that the folder's listing may not show. */
async function writeManifest(quon: string, folder: string): Promise<string> {
  const path = deleteManifestPath(quon);
  const keys = new Map<string, string>();
  for (const name of [BACKUP_DB_OBJECT, BACKUP_TRAIL_OBJECT, BACKUP_EXTRA_OBJECT]) {
    keys.set(`${folder}/${name}`, name);
  }
  for (const name of (await readMediaLedger(quon)).status.keys()) {
    keys.set(`${folder}/${BACKUP_MEDIA_FOLDER}/${mediaObjectName(name)}`, name);
  }
  const earlier = recordFrom(await textAt(path));
  for (const { key, name } of listFrom(earlier.keys).map(recordFrom)) {
    if (key) keys.set(textFrom(key), textFrom(name));
  }
  const named = [...keys].map(([key, name]) => ({ key, name }));
  await device.files.write(path, JSON.stringify({ quon, keys: named, prefix: `${folder}/` }));
  return path;
}

export async function deleteObjects(purge: Purge): Promise<boolean> {
  const { quon, attempts } = purge;
  const folder = folderOf(purge);
  if (!folder) return false;
  const wasSignedIn = quon === backupAccount();
  // Once the account has signed in again, another phone may have stored a backup. The sign-in looks
  // for one first, and repeats the purge.
  const hasSignedIn = () => !wasSignedIn && quon === backupAccount();
  const { status, failed, listFailed } = await deletionInTurn(quon, async () =>
    deleteBackupObjects(quon, await writeManifest(quon, folder), hasSignedIn),
  );
  return status === "ok" && failed === 0 && (!listFailed || attempts >= MOST_ATTEMPTS);
}

/** Whether nothing is left at the server, as far as that is known in time. */
export async function emptyFolder(purge: Purge): Promise<boolean> {
  const work = tolerate("Deleting a backup", deleteObjects(purge), false);
  try {
    return await (purge.keepSettings ? withDeadline(work, WATCHED_MS, "Deleting a backup") : work);
  } catch (error) {
    if (!(error instanceof DeadlineError)) throw error;
    return false;
  }
}
