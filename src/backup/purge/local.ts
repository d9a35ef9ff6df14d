/** What the phone itself holds of an account's backup, and how it is forgotten. */
import { inBackground } from "@/core/debugLog";
import { backupPrefs, backupSecrets } from "@/core/prefs/backupPrefs";
import { device } from "@/device";
import { forgetChangesAndMedia } from "../journal/backedUp";
import { clearStoredKeyBlobs } from "../keys/storedBlobs";
import { qlog } from "../log";
import { deleteManifestPath } from "../media/retention";
import { getBackupDir } from "../names";
import { sweepRestoreStaging } from "../restore/staging";
import { getBackupSecretKey } from "../secretKey";
import { disarmBackupScheduler, switchBackupOffHere } from "../settings";
import { RestoreOfferStore } from "../state/offerStore";

/** For a backup that is gone for good. */
export async function clearBackupState(account: string): Promise<void> {
  clearStoredKeyBlobs(account);
  for (const stored of Object.values(backupPrefs)) {
    if ("of" in stored) stored.of(account).remove();
  }
  for (const stored of Object.values(backupSecrets)) {
    inBackground("Forgetting the backup's keys", stored.of(account).remove());
  }
  RestoreOfferStore.forget(account);
  disarmBackupScheduler(account);
  await forgetChangesAndMedia(account);
}

/** Without a key backup stays off, and switching it on leads to a key. */
export function reEnableIfKeyed(account: string): void {
  if (getBackupSecretKey(account)) {
    backupPrefs.enabled.of(account).set(true);
    return;
  }
  switchBackupOffHere(account);
  qlog("purge: no key for this account — leaving backup OFF");
}

interface LocalFiles {
  selfTest?: boolean;
  /** Deletes the list of objects, too. A purge that is to be repeated goes by that list. */
  deleteManifest?: boolean;
}

/** Resolves with how many there were. */
export async function deleteLocalBackupFiles(
  account: string,
  { selfTest = false, deleteManifest = true }: LocalFiles = {},
): Promise<number> {
  const manifest = deleteManifestPath(account);
  const isOwn = (name: string) =>
    name.startsWith(`${account}_`) ||
    name === `tiles_ledger_${account}.jsonl` ||
    name === `tiles_manifest_${account}.json` ||
    (selfTest && name === "selftest");
  const files = (await device.files.list(getBackupDir())).filter(({ name, path }) =>
    path === manifest ? deleteManifest : isOwn(name),
  );
  for (const { path } of files) await device.files.remove(path);
  return files.length + (await sweepRestoreStaging(account));
}
