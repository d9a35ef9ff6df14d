/** Single files on their way to the object store and back. */
import { globalState } from "@/core/globalState";
import { device, type ObjectPlace, type ObjectReply } from "@/device";
import { BACKUP_DB_OBJECT } from "@/wire/objects";
import { eitherSignal } from "@/wire/signals";
import { backupAccount } from "../account";
import { sizeAt } from "../files";
import { qlog } from "../log";
import { untilPurged } from "../state/untilPurged";
import { freshBucketCredentials, getBackupBucketFolder, refreshBucketSession } from "./session";
import { noteServerFull } from "./space";

const MINUTE_MS = 60_000;

/** For a small file on its way up, and part of a large one's. Where no answer comes at all, all backups wait for as long. */
const BACKUP_TRANSFER_TIMEOUT_MS = 30 * MINUTE_MS;
const SLOWEST_BYTES_PER_MS = 8;
/** The server cuts every request then. */
const LONGEST_UPLOAD_MS = 60 * MINUTE_MS;
/**
 * A line that falls silent ends a download by itself. A line that is only slow brings years of
 * chats all the same.
 */
export const RESTORE_DOWNLOAD_TIMEOUT_MS = 24 * 60 * MINUTE_MS;
/** For any other object. */
export const BACKUP_DOWNLOAD_TIMEOUT_MS = 10 * MINUTE_MS;

/** Ends the work, by its signal, when the time is up. */
export async function withTransferTimeout<Result>(
  work: (signal: AbortSignal) => Promise<Result>,
  ms: number,
  label: string,
): Promise<Result | "timed-out"> {
  const limit = new AbortController();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const end = new Promise<"timed-out">((resolve) => {
    timer = setTimeout(() => {
      resolve("timed-out");
      limit.abort();
      qlog(`${label}: timed out after ${ms} ms`);
    }, ms);
  });
  try {
    return await Promise.race([work(limit.signal), end]);
  } finally {
    clearTimeout(timer);
    // Lets go of longer-lived signals that are followed along with this one.
    limit.abort();
  }
}

type Work<Data> = (place: ObjectPlace) => Promise<ObjectReply<Data>>;

const isRefused = (reply: ObjectReply<unknown>) =>
  reply.status === "failed" && reply.data === "access denied";

/**
 * Does the work with the account's session, and once more with a new one if the server refuses it.
 * Resolves with nothing when there is no session.
 */
export async function inBucket<Data>(
  label: string,
  account: string,
  key: string,
  work: Work<Data>,
): Promise<ObjectReply<Data> | undefined> {
  async function attempt(): Promise<ObjectReply<Data> | undefined> {
    const credentials = await freshBucketCredentials(label, account);
    return credentials && work({ ...credentials, server: globalState.apiUrls.yarvobackup, key });
  }
  const reply = await attempt();
  if (!reply || !isRefused(reply) || !(await refreshBucketSession(account))) return reply;
  return attempt();
}

/** The keys that begin with `prefix`; nothing when they can't be had. */
export async function listBucket(
  label: string,
  account: string,
  prefix: string,
): Promise<string[] | undefined> {
  const reply = await withTransferTimeout(
    (signal) =>
      inBucket(label, account, prefix, (place) =>
        device.backupFiles.listBackupObjects(place, signal),
      ),
    BACKUP_DOWNLOAD_TIMEOUT_MS,
    label,
  );
  return typeof reply === "object" && reply.status === "ok" ? reply.data : undefined;
}

/** Uploads a file, for as long as its size may take on a slow line. */
export async function sendToBucket(
  label: string,
  account: string,
  objectKey: string,
  path: string,
  signal: AbortSignal,
): Promise<ObjectReply | "timed-out" | undefined> {
  const needed = BACKUP_TRANSFER_TIMEOUT_MS + (await sizeAt(path)) / SLOWEST_BYTES_PER_MS;
  return withTransferTimeout(
    (limit) =>
      inBucket(label, account, objectKey, (place) =>
        device.backupFiles.uploadBackupFile(path, place, eitherSignal(limit, signal)),
      ),
    Math.min(needed, LONGEST_UPLOAD_MS),
    label,
  );
}

/** Resolves with the key once the file is stored under it. */
export async function putToBackupBucket(
  path: string,
  objectKey: string,
  label: string,
  account = backupAccount(),
  purged = untilPurged(account),
): Promise<string | undefined> {
  const name = `upload(${label})`;
  const reply = await sendToBucket(name, account, objectKey, path, purged);
  if (reply === undefined || reply === "timed-out") return undefined;
  if (reply.status === "ok") return objectKey;
  if (reply.status === "failed" && reply.data === "quota") {
    noteServerFull(account, objectKey.endsWith(`/${BACKUP_DB_OBJECT}`) ? "snapshot" : undefined);
  }
  qlog(`${name}: FAILED —`, reply.status === "failed" ? reply.data : reply.status);
  return undefined;
}

/** Puts a snapshot in place of the account's last one. */
export async function uploadBackupFile(
  path: string,
  account: string,
  purged?: AbortSignal,
): Promise<string | undefined> {
  const folder = getBackupBucketFolder(account);
  if (!folder) return undefined;
  return putToBackupBucket(path, `${folder}/${BACKUP_DB_OBJECT}`, "database", account, purged);
}

let lastDownloadError = "";

/** Why the last download gave `null`. */
export const getLastDownloadError = (): string => lastDownloadError;

/** Resolves with the file's path, or with `null` for any failure: see `getLastDownloadError`. */
export async function downloadBackupObject(
  objectKey: string,
  path: string,
  limitMs = BACKUP_DOWNLOAD_TIMEOUT_MS,
  account = backupAccount(),
): Promise<string | "missing" | null> {
  const reply = await withTransferTimeout(
    (signal) =>
      inBucket("download", account, objectKey, (place) =>
        device.backupFiles.downloadBackupFile(place, path, signal),
      ),
    limitMs,
    `download ${objectKey}`,
  );
  lastDownloadError = "";
  if (reply === undefined) lastDownloadError = "no bucket credentials";
  else if (reply === "timed-out") lastDownloadError = `timed out after ${limitMs} ms`;
  else if (reply.status === "failed") lastDownloadError = reply.data;
  else return reply.status === "ok" ? reply.data : "missing";
  qlog("download: FAILED —", objectKey, lastDownloadError);
  return null;
}
