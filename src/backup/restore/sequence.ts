/** Brings an account's history back, from the server or from the companion app. */
import { inBackground, tolerate } from "@/core/debugLog";
import { device } from "@/device";
import { BACKUP_DB_OBJECT } from "@/wire/objects";
import { backupAccount } from "../account";
import { ensureBackupBucketFolder, waitForBucketSession } from "../bucket/session";
import {
  downloadBackupObject,
  getLastDownloadError,
  RESTORE_DOWNLOAD_TIMEOUT_MS,
} from "../bucket/transfer";
import {
  isVemmoInstalled,
  markAwaitingVemmoRestore,
  requestRestoreFromVemmo,
} from "../companion/request";
import { MIRROR_INDEX, vemmoExportDir } from "../companionFolders";
import { isBackupUndecided } from "../decision";
import { getLastBackupKeyError } from "../keys/requests";
import { resolveEnablePath } from "../keys/service";
import { qlog } from "../log";
import type { MediaSource } from "../media/fetch";
import { watchNetworkForMedia } from "../media/network";
import { startMediaRestore, sweepMediaRestore } from "../media/restore";
import { getBackupSecretKey } from "../secretKey";
import { restoreFlowFor } from "../settings";
import { RestoreOfferStore } from "../state/offerStore";
import {
  areOnlyFilesOwed,
  clearFailedRestore,
  getRestoreSource,
  isDbRestoreInFlight,
  isRestoreInFlight,
  setRestoreSource,
  setRestoreState,
} from "../state/restore";
import type { OnRestoreStep } from "../state/steps";
import { untilPurged } from "../state/untilPurged";
import { clearRestoreFailure, noteRestoreFailure } from "./failure";
import { restoreFromVemmoFolder } from "./folderRestore";
import { isLocalHistoryEmpty } from "./localHistory";
import { getLastDeviceInfo, NO_ORIGIN, setLastDeviceInfo } from "./origin";
import { restoreStagedDatabase } from "./staged";
import { restoreStagingPath, sweepRestoreStaging } from "./staging";

const holds = async (folder: string | undefined, name: string): Promise<boolean> =>
  folder !== undefined && device.files.exists(`${folder}/${name}`);

/** Whether there is a backup worth offering to the account that has just signed in; `undefined` if that can't be told yet. */
export async function shouldOfferRestore(): Promise<boolean | undefined> {
  const origin = getLastDeviceInfo();
  // The restore screen shows the device of origin only for an offer that it belongs to.
  setLastDeviceInfo(NO_ORIGIN);
  const account = backupAccount();
  if (!account || areOnlyFilesOwed(account)) return false;

  // Its person knows of it.
  const isPutOff = RestoreOfferStore.isPutOff(account);
  if (restoreFlowFor(account) === "vemmo") {
    const isHere = await holds(vemmoExportDir(account), BACKUP_DB_OBJECT);
    if (isPutOff || (!isHere && !(await isVemmoInstalled()))) return false;
    const isWanted = await isLocalHistoryEmpty(account);
    if (isWanted && !isHere) setLastDeviceInfo(origin);
    return isWanted;
  }
  if (origin.lastBackupAt === 0) {
    qlog("restore offer: no completed backup on the server for this account — not offering");
    return false;
  }
  if (isPutOff) return false;
  // Where messages are here already, only what has more is worth having, and only once.
  const isWanted = isBackupUndecided(account) || (await isLocalHistoryEmpty(account));
  if (!isWanted) return false;
  // Asked last, since every change of account waits for this.
  await waitForBucketSession("restore offer", account);
  if (!(await ensureBackupBucketFolder(account))) return undefined;
  setLastDeviceInfo(origin);
  return true;
}

/**
 * Whether this phone has the backup's key. The PIN may open it only now, since the sign-in had too
 * bad a line to ask for it: nobody is to type the recovery phrase for that.
 */
async function hasKey(account: string): Promise<boolean> {
  if (getBackupSecretKey(account)) return true;
  const opening = resolveEnablePath(account);
  const path = await tolerate("Opening the backup's key", opening, "error" as const);
  if (path === "error") noteRestoreFailure("download-failed", getLastBackupKeyError());
  else if (path !== "ready") noteRestoreFailure("no-key");
  return path === "ready";
}

/** Resolves with the account's folder and the snapshot's copy, or notes why there is none. */
async function fetchSnapshot(
  account: string,
): Promise<{ folder: string; path: string } | undefined> {
  // Nothing is fetched that can't be opened.
  if (!(await hasKey(account))) return undefined;
  if (!(await waitForBucketSession("restore", account))) {
    noteRestoreFailure("bucket-session");
    return undefined;
  }
  const folder = await ensureBackupBucketFolder(account);
  if (!folder) {
    noteRestoreFailure("bucket-folder");
    return undefined;
  }
  await sweepRestoreStaging(account);
  const objectKey = `${folder}/${BACKUP_DB_OBJECT}`;
  const path = restoreStagingPath("atlas", account);
  qlog("restore: START", { quon: account, objectKey, localPath: path });
  const fetched = await downloadBackupObject(objectKey, path, RESTORE_DOWNLOAD_TIMEOUT_MS, account);
  if (fetched === "missing") {
    noteRestoreFailure("no-backup-in-bucket", objectKey);
    await setRestoreState(account, "");
    return undefined;
  }
  if (fetched === null) {
    const error = getLastDownloadError();
    if (error === "disk full") noteRestoreFailure("no-space");
    else noteRestoreFailure("download-failed", error);
    return undefined;
  }
  return { folder, path };
}

/**
 * Files that find no line that they may use come by themselves once there is one, also while the
 * app stays open.
 */
function restoreMedia(account: string, source: MediaSource): Promise<boolean> {
  watchNetworkForMedia();
  return startMediaRestore(account, source);
}

async function restoreFromCloud(account: string, onStep: OnRestoreStep): Promise<boolean> {
  const purged = untilPurged(account);
  if (!isRestoreInFlight(account)) {
    await setRestoreState(account, "fetching");
    await setRestoreSource(account, "cloud");
  }
  try {
    onStep({ phase: "downloading", current: 0, total: 1 });
    const snapshot = await fetchSnapshot(account);
    if (!snapshot) return false;
    if (!(await restoreStagedDatabase(snapshot.path, account, onStep, purged))) return false;
    qlog("restore: DATABASE COMPLETE — media continues in the background");
    inBackground("Restoring media", restoreMedia(account, { bucketFolder: snapshot.folder }));
    return true;
  } finally {
    await clearFailedRestore(account);
  }
}

const running = new Set<string>();

/**
 * For an offer: the restore that a kill has cut short begins anew with its answer. The offer's page would wait for its end.
 * One that is under way, and has outlasted a sign-out, is followed there.
 */
export async function forgetKilledRestore(account: string): Promise<void> {
  if (!running.has(account)) await clearFailedRestore(account);
}

/** Resolves with "busy" while another restore runs. */
export async function restoreFromBackup(
  onStep: OnRestoreStep = () => {},
): Promise<boolean | "busy"> {
  const account = backupAccount();
  if (!account) return false;
  if (running.has(account)) return "busy";
  running.add(account);
  try {
    return await restoreFromCloud(account, onStep);
  } finally {
    running.delete(account);
  }
}

async function restoreFromCompanion(account: string, onStep: OnRestoreStep): Promise<boolean> {
  const folder = vemmoExportDir(account);
  if (!folder) {
    qlog("restore: ABORT — local storage is not available on this device");
    return false;
  }
  if ((await holds(folder, BACKUP_DB_OBJECT)) || (await holds(folder, MIRROR_INDEX))) {
    return restoreFromVemmoFolder(folder, onStep);
  }
  if (!(await isVemmoInstalled())) return false;
  // The companion app sends the backup later.
  const answer = await requestRestoreFromVemmo(account);
  if (answer === "asked") markAwaitingVemmoRestore(account, true);
  return false;
}

export async function restoreFromActiveSource(
  onStep: OnRestoreStep = () => {},
): Promise<boolean | "busy"> {
  clearRestoreFailure();
  const account = backupAccount();
  if (!account) {
    noteRestoreFailure("no-account");
    return false;
  }
  if (isRestoreInFlight(account)) {
    const { kind, dir } = getRestoreSource(account);
    if (kind === "vemmo" && dir) return restoreFromVemmoFolder(dir, onStep);
    return restoreFromBackup(onStep);
  }
  return restoreFlowFor(account) === "cloud"
    ? restoreFromBackup(onStep)
    : restoreFromCompanion(account, onStep);
}

/** Never removes anything: that was for the person to say. */
async function resume(account: string): Promise<boolean | "busy"> {
  const { kind, dir } = getRestoreSource(account);
  if (kind === "vemmo" && !dir) return false;
  if (isDbRestoreInFlight(account)) {
    return kind === "vemmo" ? restoreFromVemmoFolder(dir) : restoreFromBackup();
  }
  return restoreMedia(account, kind === "vemmo" ? { vemmoFolder: dir } : {});
}

let isResuming = false;

/** Goes on with a restore that was interrupted. */
export async function resumeRestoreIfIncomplete(): Promise<boolean | "busy"> {
  await tolerate("Sweeping what a restore has left", sweepMediaRestore());
  const account = backupAccount();
  if (!account || !isRestoreInFlight(account) || isResuming) return false;
  isResuming = true;
  try {
    return await resume(account);
  } finally {
    isResuming = false;
  }
}
