/** Restores an account from a folder that the companion app has filled, or will take its copy from. */
import { inBackground, tolerate } from "@/core/debugLog";
import { device } from "@/device";
import { BACKUP_DB_OBJECT } from "@/wire/objects";
import { backupAccount } from "../account";
import { vemmoExportDir, vemmoIncomingDir } from "../companionFolders";
import { qlog } from "../log";
import { startMediaRestore } from "../media/restore";
import {
  clearFailedRestore,
  isRestoreInFlight,
  setRestoreSource,
  setRestoreState,
} from "../state/restore";
import type { OnRestoreStep } from "../state/steps";
import { restoreStagedDatabase } from "./staged";
import { restoreStagingPath, sweepRestoreStaging } from "./staging";

/**
 * Drops the file scheme and trailing slashes, so that different spellings of a folder compare
 * equal.
 */
const plainPath = (folder: string) => folder.replace(/^file:\/\//, "").replace(/\/+$/, "");

/** The account's folder that the text names. No other may be restored from. */
export function exportFolderNamed(folder: string, account: string): string | undefined {
  // Without an account the list is empty, so no folder matches. What is returned is the path built
  // here, not the text that was passed in.
  const own = account ? [vemmoExportDir(account), vemmoIncomingDir(account)] : [];
  return own.find((path) => path === plainPath(folder));
}

async function stageDatabase(folder: string, account: string): Promise<string | undefined> {
  // The sweep has to come before the copy, which goes to a staging path of the same account.
  await sweepRestoreStaging(account);
  const path = restoreStagingPath("atlas", account);
  const copied = device.files.copy(`${folder}/${BACKUP_DB_OBJECT}`, path).then(() => path);
  // A copy that fails yields no path, which the caller turns into a failed restore.
  return tolerate("Copying the database to restore", copied);
}

/** Resolves with whether the messages are back; their files follow in the background. */
export async function restoreFromVemmoFolder(
  named: string,
  onStep?: OnRestoreStep,
): Promise<boolean> {
  const account = backupAccount();
  const folder = exportFolderNamed(named, account);
  // Refused before any state is set, so a wrong or empty folder leaves the restore state as it
  // was.
  if (!folder || !(await device.files.exists(`${folder}/${BACKUP_DB_OBJECT}`))) {
    qlog("vemmo restore: ABORT — no database in the folder");
    return false;
  }
  // A restore that is already in flight keeps its state instead of being set back to "fetching".
  if (!isRestoreInFlight(account)) await setRestoreState(account, "fetching");
  try {
    await setRestoreSource(account, "vemmo", folder);
    const path = await stageDatabase(folder, account);
    if (!path || !(await restoreStagedDatabase(path, account, onStep))) return false;
  } finally {
    // Runs on every way out, after success too. An error thrown above still reaches the caller
    // afterwards.
    await clearFailedRestore(account);
  }
  qlog("vemmo restore: DATABASE COMPLETE — media continues in the background");
  // Not awaited, so the folder must stay in place after this function has resolved.
  inBackground("Restoring media", startMediaRestore(account, { vemmoFolder: folder }));
  return true;
}
