/** Brings one container of the backup to this phone and opens it. */
import { logFailure } from "@/core/debugLog";
import { device, type ObjectFailure } from "@/device";
import { isDiskFull } from "@/device/errors";
import { inBucket, listBucket } from "../bucket/transfer";
import { qlog } from "../log";
import { getBackupDir } from "../names";
import { canTransferMediaNow } from "../settings";
import { BACKUP_MEDIA_FOLDER, decryptBackupMediaFile, mediaObjectPath } from "./containers";
import type { MediaFileRef } from "./paths";

/** Where the containers lie. */
export interface MediaSource {
  /** The account's, on the server. */
  bucketFolder?: string;
  /** Of a backup that the companion app has handed over. */
  vemmoFolder?: string;
}

export type Fetched =
  | "restored"
  /** The backup has no such container. */
  | "missing"
  /** Nobody can read the container. */
  | "damaged"
  /** The container was made with another key. */
  | "otherKey"
  /** Worth another try. */
  | "failed"
  /** The server refuses, and would refuse the other files, too. */
  | "refused"
  | "disk full";

export const restoreStagingFolder = () => `${getBackupDir()}/tiles_restore`;

const FETCHED: Partial<Record<ObjectFailure, Fetched>> = {
  "access denied": "refused",
  "disk full": "disk full",
};

/** A transfer outlives a change of network, and would go on over one that media may not use. */
function watchLine(account: string) {
  const end = new AbortController();
  const look = async () => {
    const { connected } = device.network.state();
    if (connected && !(await canTransferMediaNow(account))) end.abort();
  };
  const stop = device.network.onStateChange(() => void look());
  return { signal: end.signal, stop };
}

async function download(
  remoteName: string,
  path: string,
  account: string,
  folder: string,
): Promise<Fetched | "here"> {
  const line = watchLine(account);
  const reply = await inBucket(
    "restore media",
    account,
    `${folder}/${mediaObjectPath(remoteName)}`,
    (place) => device.backupFiles.downloadBackupFile(place, path, line.signal),
  ).finally(line.stop);
  if (!reply) return "refused";
  if (reply.status === "ok") return "here";
  if (reply.status === "missing") return "missing";
  qlog("restore media: download FAILED —", remoteName, reply.data);
  return FETCHED[reply.data] ?? "failed";
}

/**
 * The paths of all containers in the account's backup. With the media left out of the backups there
 * is none, and nobody should wait for thousands of refusals to learn it.
 */
export async function listContainers(
  account: string,
  { bucketFolder }: MediaSource,
): Promise<ReadonlySet<string> | undefined> {
  if (!bucketFolder) return undefined;
  const folder = `${bucketFolder}/`;
  const keys = await listBucket("restore media", account, `${folder}${BACKUP_MEDIA_FOLDER}/`);
  return keys && new Set(keys.map((key) => key.slice(folder.length)));
}

export async function copyLocalMediaContainer(
  vemmoFolder: string,
  remoteName: string,
  path: string,
): Promise<"here" | "missing"> {
  const container = `${vemmoFolder}/${mediaObjectPath(remoteName)}`;
  if (!(await device.files.exists(container))) return "missing";
  await device.files.copy(container, path);
  return "here";
}

/** Nothing lies at the file's own place before it is whole: should its message be erased, nobody would look for a part. */
export async function fetchMediaFile(
  { localPath, remoteName }: MediaFileRef,
  { bucketFolder = "", vemmoFolder }: MediaSource,
  key: string,
  account: string,
): Promise<Fetched> {
  const opened = `${restoreStagingFolder()}/${remoteName}`;
  const container = `${opened}.ybkm`;
  try {
    const found = vemmoFolder
      ? await copyLocalMediaContainer(vemmoFolder, remoteName, container)
      : await download(remoteName, container, account, bucketFolder);
    if (found !== "here") return found;
    const outcome = await decryptBackupMediaFile(container, opened, key);
    if (outcome === "written") {
      await device.files.move(opened, localPath);
      return "restored";
    }
    qlog("restore media: decrypt FAILED —", remoteName, outcome);
    return outcome;
  } catch (error) {
    logFailure("Restoring a media file", error);
    return isDiskFull(error) ? "disk full" : "failed";
  } finally {
    await device.files.remove(container);
  }
}
