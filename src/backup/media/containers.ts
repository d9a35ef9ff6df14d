/** Each media file is backed up once, as an encrypted container that any phone with the key opens. */
import { tolerate } from "@/core/debugLog";
import { uuidv4 } from "@/core/helpers/random";
import { device, type ObjectFailure } from "@/device";
import { isTransferError } from "@/device/transfer/types";
import { getBackupBucketFolder } from "../bucket/session";
import { noteServerFull } from "../bucket/space";
import { sendToBucket } from "../bucket/transfer";
import { qlog } from "../log";
import { getBackupDir } from "../names";
import { getBackupSecretKey } from "../secretKey";

/** In the account's folder, on the server and in a mirror. */
export const BACKUP_MEDIA_FOLDER = "tiles";

export type MediaUploadOutcome =
  | { outcome: "uploaded"; objectKey: string }
  /** The file isn't on this phone any more, or the server takes none of its size. */
  | { outcome: "skipped" | "unprocessable" }
  | { outcome: "failed"; reason: ObjectFailure | "no session" | "no key" };

const PURPOSE = "Yarvo backup, media";
/** The signal for work that nobody calls off. */
export const NEVER = new AbortController().signal;

/** The remote name without its last ending. */
export const mediaObjectName = (remoteName: string): string =>
  remoteName.replace(/(?<=.)\.[^./]+$/, "");

/** Below the account's folder. */
export const mediaObjectPath = (remoteName: string): string =>
  `${BACKUP_MEDIA_FOLDER}/${mediaObjectName(remoteName)}`;

/** Follows from the account's secret key alone, which is all that a new phone has. */
export async function getBackupMediaKey(account: string): Promise<string | undefined> {
  const secret = getBackupSecretKey(account);
  return secret ? device.ciphers.createHash(`${PURPOSE}:${secret}`) : undefined;
}

const sendingFolder = () => `${getBackupDir()}/tiles_sending`;
let swept: Promise<void> | undefined;

/** A container on its way out. What a kill has left goes before the next one is made. */
async function withContainer<Result>(send: (path: string) => Promise<Result>): Promise<Result> {
  swept ??= tolerate("Removing old media containers", device.files.remove(sendingFolder()));
  await swept;
  const path = `${sendingFolder()}/${uuidv4()}.ybkm`;
  try {
    return await send(path);
  } finally {
    await device.files.remove(path);
  }
}

async function upload(
  path: string,
  objectKey: string,
  account: string,
  signal: AbortSignal,
): Promise<MediaUploadOutcome> {
  const reply = await sendToBucket("upload(media)", account, objectKey, path, signal);
  if (reply === "timed-out") return { outcome: "failed", reason: "timed out" };
  if (!reply) return { outcome: "failed", reason: "no session" };
  if (reply.status === "ok") return { outcome: "uploaded", objectKey };
  if (reply.status === "missing") return { outcome: "failed", reason: "status 404" };
  if (reply.data === "quota") noteServerFull(account, "media");
  if (reply.data === "too large") return { outcome: "unprocessable" };
  return { outcome: "failed", reason: reply.data };
}

export async function encryptAndUploadMediaFile(
  localPath: string,
  remoteName: string,
  key: string,
  account: string,
  signal = NEVER,
): Promise<MediaUploadOutcome> {
  const folder = getBackupBucketFolder(account);
  if (!folder) return { outcome: "failed", reason: "no session" };
  if (!(await device.files.exists(localPath))) return { outcome: "skipped" };
  try {
    return await withContainer(async (path) => {
      await device.backupFiles.encryptBackupMediaFile({ key, from: localPath, to: path }, signal);
      return upload(path, `${folder}/${mediaObjectPath(remoteName)}`, account, signal);
    });
  } catch (error) {
    qlog("media: FAILED", remoteName, error);
    // The file was erased while it was being read.
    if (!(await device.files.exists(localPath))) return { outcome: "skipped" };
    return { outcome: "failed", reason: signal.aborted ? "stopped" : "disk full" };
  }
}

/** Resolves with whether the container was made; what lay there stays until it is. */
export function encryptBackupMediaFile(
  plainPath: string,
  containerPath: string,
  key: string,
  chunkBytes?: number,
): Promise<boolean> {
  const job = { key, from: plainPath, to: containerPath, ...(chunkBytes && { chunkBytes }) };
  const made = device.backupFiles.encryptBackupMediaFile(job, NEVER).then(() => true);
  return tolerate("Making a media container", made, false);
}

/**
 * "damaged" can never be read, "otherKey" not with this one. Anything else that goes wrong, such as a
 * full disk, says nothing about the container and rejects.
 */
export async function decryptBackupMediaFile(
  containerPath: string,
  outputPath: string,
  key: string,
): Promise<"written" | "damaged" | "otherKey"> {
  try {
    const job = { key, from: containerPath, to: outputPath };
    await device.backupFiles.decryptBackupMediaFile(job, NEVER);
    return "written";
  } catch (error) {
    if (isTransferError(error, "otherKey")) return "otherKey";
    if (isTransferError(error, "unreadable")) return "damaged";
    throw error;
  }
}
