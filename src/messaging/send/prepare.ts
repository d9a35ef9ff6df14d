/** The outbox's step before sealing: a message's files go up, and their address becomes its content. */

import { createSharedRuns } from "@/core/async/serial";
import { mediaProgressChannel } from "@/core/channels";
import { onChatChange } from "@/core/chatChanges";
import { emitLocalEvent } from "@/core/events";
import { dbService } from "@/db";
import { hasTrait } from "@/wire/messageTypes";
import { type MessageRecord, visualContentOf } from "@/wire/records/message";
import type { Upload } from "../engines";
import { mediaEngine } from "../engines";
import { assertSignedIn } from "../friends/store";
import { withPreparedMedia } from "../pending/media";
import type { OutgoingMessage } from "./envelope";
import { MessageRefusedError } from "./handOver";

interface Finished extends Upload {
  key: string;
  stopWatching(): void;
}

const running = createSharedRuns<void>();
/** Kept until the message has left, so that a connection lost in between costs no second upload. */
const finished = new Map<string, Finished>();

const idOf = ({ user, conversationId, created }: MessageRecord) =>
  `${user}:${conversationId}:${created}`;

async function isErased(row: MessageRecord): Promise<boolean> {
  const stored = await dbService.getMessagebyCreated(row, row.user);
  return !stored?.content || stored.isDeleted;
}

function markUpload(row: MessageRecord, isMediaUploadingFailed: boolean): Promise<void> {
  assertSignedIn(row.user);
  const status = { isMediaUploadingFailed, mediaProgress: 0 };
  return dbService.updateUploadingMediaMessageStatusByCreated(row, status);
}

async function markMediaUploadStarted(row: MessageRecord): Promise<void> {
  await markUpload(row, false);
  emitLocalEvent(mediaProgressChannel(row.time), { mediaProgress: 0, uploadStarted: true });
}

/** The row stays unsent, and the next connection tries again. */
export async function markMediaUploadFailed(row: MessageRecord): Promise<void> {
  if (await isErased(row)) return;
  await markUpload(row, true);
  const failure = { mediaProgress: 0, uploadingFailed: true, isCompressing: false };
  emitLocalEvent(mediaProgressChannel(row.time), failure);
}

/** Once the message has left. */
export function forgetUpload(row: MessageRecord): void {
  finished.get(idOf(row))?.stopWatching();
  finished.delete(idOf(row));
}

function discardUpload(row: MessageRecord): void {
  const upload = finished.get(idOf(row));
  if (!upload) return;
  forgetUpload(row);
  mediaEngine.tell("Deleting an unsent file", (media) => media.discard(upload.address));
}

async function upload(row: MessageRecord, key: string): Promise<void> {
  const erasure = new AbortController();
  const { signal } = erasure;
  async function endIfErased(): Promise<void> {
    if (!(await isErased(row))) return;
    erasure.abort(new MessageRefusedError("The message was erased"));
    discardUpload(row);
  }
  // Whichever way it goes: alone or with its chat, here or on another device.
  const stopWatching = onChatChange(row.conversationId, endIfErased, { parts: ["messages"] });
  try {
    await markMediaUploadStarted(row);
    const message = await withPreparedMedia(row, signal);
    signal.throwIfAborted();
    const stored = await (await mediaEngine.load()).upload(message, { key, signal });
    finished.set(idOf(row), { ...stored, key, stopWatching });
  } catch (error) {
    stopWatching();
    signal.throwIfAborted();
    throw error;
  }
  await endIfErased();
  signal.throwIfAborted();
  assertSignedIn(row.user);
  await dbService.uploadMediaDone(row);
}

export function isUploaded(row: MessageRecord): boolean {
  return finished.has(idOf(row));
}

/** Uploads the row's files under `key`, unless they are up already. Callers share one upload. */
export function prepare(row: MessageRecord, key: string): Promise<void> {
  return running(idOf(row), async () => {
    if (finished.get(idOf(row))?.key === key) return;
    discardUpload(row);
    await upload(row, key);
  });
}

/** The row as it travels. Null unless its files are up, and under the key that counts now. */
export function withUpload(row: MessageRecord, key: string): OutgoingMessage | null {
  const upload = finished.get(idOf(row));
  if (upload?.key !== key) return null;
  const { address: path, metaData } = upload;
  const text = hasTrait(row.type, "captioned") && visualContentOf(row.content).text;
  return {
    ...row,
    content: text ? JSON.stringify({ path, text }) : path,
    metaData: { ...row.metaData, ...metaData },
    fileUrl: path.slice(path.lastIndexOf("/") + 1),
  };
}
