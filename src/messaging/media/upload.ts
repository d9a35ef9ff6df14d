/** A message's files, from the phone to the server. The outbox sends and marks the message. */
import { apiService } from "@/api";
import { ApiError } from "@/api/errors";
import { writeLogToFile } from "@/core/debugLog";
import { MEGABYTE } from "@/core/helpers/files";
import { beginStage } from "@/core/media/progress";
import { fetchWhole } from "@/core/server/fetchWhole";
import { getUniqueMessageTime } from "@/core/time/clock";
import { device } from "@/device";
import { FileTooLargeError } from "@/device/errors";
import { encryptedSize } from "@/device/transfer/fileFormat";
import { type Following, TransferError } from "@/device/transfer/types";
import { createHash } from "@/wire/digest";
import { EMsgTypes } from "@/wire/enums";
import { type MessageRecord, mediaPathsOf } from "@/wire/records/message";
import type { Upload } from "../engines";
import { isOutOfSpace } from "../files/failures";
import { readLocal, withLooseFiles } from "../files/localFiles";
import { assertSignedIn } from "../friends/store";
import { type Located, locate, newSalt } from "./address";
import { packAlbum } from "./album";
import { confirmUploadServer, findUploadServer, isUploadNetworkUsable } from "./probe";
import { withUploadStallTimeout } from "./stall";
import { inTurn } from "./uploadOrder";

/**
 * Counts whole uploads of one file, each with its check afterwards. An error that `attempt`
 * rethrows ends them early.
 */
const ATTEMPTS = 3;
const CHECK_DEADLINE_MS = 10_000;

/**
 * Reads the files side by side and throws when the row names none. The pictures of an album are
 * packed into one Blob, so the steps after this deal with a single content.
 */
async function contentOf(row: MessageRecord): Promise<Blob> {
  const files = await Promise.all(mediaPathsOf(row).map(readLocal));
  const [first] = files;
  if (!first) throw new TransferError("missing");
  return row.type === EMsgTypes.multiImages ? packAlbum(files) : first;
}

/** A check that can't be made counts as passed. */
async function isStored({ url }: Located): Promise<boolean> {
  const answer = await fetchWhole(url, CHECK_DEADLINE_MS, { method: "HEAD" }).catch(() => null);
  // An answer must be ok and tell of at least one byte. Without a Content-Length header
  // `Number(null)` gives 0, and the file counts as not stored.
  return !answer || (answer.ok && Number(answer.headers.get("Content-Length")) > 0);
}

/** An answer that is no good is worth another attempt. A dead line and a limit aren't. */
function isBadAnswer(error: unknown): boolean {
  const isAnswer = error instanceof ApiError && ["http", "refused"].includes(error.reason);
  return isAnswer && !isOutOfSpace(error);
}

async function attempt(
  message: string,
  content: Blob,
  following: Following,
): Promise<Upload | undefined> {
  // The message part stays the same through the loop and the attempt part is asked for anew, which
  // tells the tries of one file apart.
  const id = { message, attempt: getUniqueMessageTime() };
  try {
    const { data: address } = await withUploadStallTimeout(
      (watched) => apiService.uploadMediaFile(content, id, watched),
      following,
      isUploadNetworkUsable,
    );
    const stored = locate(address);
    // Undefined asks for another attempt: either `locate` made nothing of the address, or the HEAD
    // request was answered without content.
    return stored && (await isStored(stored)) ? { address, fileUrl: stored.id } : undefined;
  } catch (error) {
    // Leaves the loop in `uploadMediaFile` at once, whatever attempts remain.
    if (!isBadAnswer(error)) throw error;
    return undefined;
  }
}

async function uploadMediaFile(row: MessageRecord, content: Blob, following: Following) {
  const message = await createHash(`${row.conversationId}:${row.created}`);
  for (let count = 1; count <= ATTEMPTS; count++) {
    // Asked before each attempt, because the account can change while the one before is awaited.
    assertSignedIn(row.user);
    const stored = await attempt(message, content, following);
    const outcome = stored ? "success" : "failed";
    writeLogToFile(`file_upload_${outcome}_attempt_${count}: messageId: ${row.created}`);
    if (stored) return stored;
  }
  // Reached only when every attempt came back undefined.
  throw new TransferError("broken");
}

async function checkLimit({ size }: Blob): Promise<void> {
  const server = await findUploadServer();
  if (!server) throw new TransferError("offline");
  if (encryptedSize(size) > server.limit) {
    // Rounded down, so the limit that is told never exceeds the real one: 25.5 MB becomes 25.
    throw new FileTooLargeError(Math.floor(server.limit / MEGABYTE));
  }
}

async function sealAndUpload(
  row: MessageRecord,
  content: Blob,
  key: string,
  following: Following,
): Promise<Upload> {
  // This type goes up as it is: `key` stays unused and the address gets no salt.
  if (row.type === EMsgTypes.vemmoMediaFile) {
    await checkLimit(content);
    return uploadMediaFile(row, content, following);
  }
  return withLooseFiles(row.type, async (loose) => {
    // The limit is checked on the size that encryption will give, before any encrypting, so a file
    // that is too large costs no such work.
    const [to] = await Promise.all([loose.name("sealed"), checkLimit(content)]);
    const salt = newSalt();
    // Encrypting shows no progress: the ring belongs to the upload, and must not run twice.
    const unseen = { ...following, onProgress() {} };
    await device.transfers.encryptFile({ content, key, salt, to }, unseen);
    const stored = await uploadMediaFile(row, await device.files.read(to), following);
    // The salt was made here and is kept nowhere else in this function, so the returned address
    // has to carry it, after a `#`. `fileUrl` stays without it.
    return { ...stored, address: `${stored.address}#${salt}` };
  });
}

export async function upload(
  row: MessageRecord,
  { key, signal }: { key: string; signal: AbortSignal },
): Promise<Upload> {
  const report = beginStage(row, "uploading");
  function onProgress(share: number): void {
    confirmUploadServer();
    report(share);
  }
  const following = { signal, onProgress };
  const content = await contentOf(row);
  // The content is read first because its size decides the place in the queue. One turn covers the
  // limit check, the encrypting and all attempts, so a retry doesn't queue again.
  return inTurn(content.size, signal, () => sealAndUpload(row, content, key, following));
}

export async function discard(address: string): Promise<void> {
  // An address that `locate` can't place is passed over in silence, while a failed deletion
  // rejects.
  const stored = locate(address);
  if (stored) await apiService.deleteS3Files([stored.url]);
}
