/** The outbox's step before sealing: a message's files go up, and their address becomes its content. */

import { createKeyedQueue, createSharedRuns } from "@/core/async/serial";
import { within } from "@/core/async/within";
import { writeLogToFile } from "@/core/debugLog";
import { noteFailedHere } from "@/core/media/failedHere";
import { reportTransfer } from "@/core/media/progress";
import { startBackgroundTask, stopBackgroundTask } from "@/core/media/transfers";
import { prefs } from "@/core/prefs";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { isTransferError } from "@/device/transfer/types";
import { isOneToOne } from "@/wire/chatId";
import { EMsgTypes } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";
import { hasTrait } from "@/wire/messageTypes";
import { type MessageRecord, visualContentOf } from "@/wire/records/message";
import type { Upload } from "../engines";
import { mediaEngine } from "../engines";
import { onErased, readLiving } from "../files/erasure";
import { isOverServerLimit, isToBeExplained, isUnsendable } from "../files/failures";
import { withPreparedMedia } from "../files/video";
import { assertSignedIn, onSignedOut } from "../friends/store";
import type { OutgoingMessage } from "./envelope";
import { AwaitingOthersError, MessageRefusedError } from "./handOver";
import { reportUnsealed } from "./unsealedLog";

/** The server keeps a file for days until a message names it, and a phone may sleep longer than that. */
const UPLOAD_LASTS_MS = 24 * 60 * 60 * 1000;

/** How long a file that found no room on the server isn't sent again unasked. */
const REFUSAL_HOLDS_MS = 6 * 60 * 60 * 1000;

interface Finished extends Upload {
  key: string;
  isKept: () => boolean;
  stopWatching(): void;
}

const running = createSharedRuns<void>();
const photosInTurn = createKeyedQueue();
/** Uploads are kept until their message has left, so that a connection lost in between costs no second upload. */
const finished = new Map<string, Finished>();

const idOf = ({ user, conversationId, created }: MessageRecord) =>
  `${user}:${conversationId}:${created}`;

function markUpload(row: MessageRecord, isMediaUploadingFailed: boolean): Promise<void> {
  assertSignedIn(row.user);
  const status = { isMediaUploadingFailed, mediaProgress: 0 };
  return dbService.updateUploadingMediaMessageStatusByCreated(row, status);
}

/**
 * Whether the upload failed because of the line, the server or this phone's space, so that it may
 * work soon. Where the server has no space, each attempt would cost the person a whole upload.
 */
export function mayPass(reason: unknown): boolean {
  const isForGood = isUnsendable(reason) || isTransferError(reason, "missing");
  return !isForGood && !isOverServerLimit(reason) && !(reason instanceof MessageRefusedError);
}

function latestRefusals(account: string): Record<string, unknown> {
  const now = getAccurateTime();
  const refusals = Object.entries(prefs.REFUSED_UPLOADS.of(account).get());
  return Object.fromEntries(
    refusals.filter(([, at]) => Math.abs(now - Number(at)) < REFUSAL_HOLDS_MS),
  );
}

/** Each connection would send the whole file in vain. Its author may try sooner. */
export const wasJustRefused = ({ user, created }: MessageRecord) => created in latestRefusals(user);

/** Whoever tries again by hand isn't held to it, though the app is closed meanwhile. */
function forgetRefusal({ user, created }: MessageRecord): void {
  const { [created]: refused, ...others } = latestRefusals(user);
  if (refused) prefs.REFUSED_UPLOADS.of(user).set(others);
}

function noteRefusal({ user, created }: MessageRecord): void {
  prefs.REFUSED_UPLOADS.of(user).set({ ...latestRefusals(user), [created]: getAccurateTime() });
}

/**
 * The row stays unsent, and the next connection tries again, unless the file will never fit. Once its author has left
 * the group, he can't mend anything any more, and the file would keep him there.
 */
export async function markMediaUploadFailed(row: MessageRecord, reason: unknown): Promise<void> {
  if (!(await readLiving(row, row.user))) return;
  writeLogToFile(`media_upload_marked_failed: messageId: ${row.created} reason: ${String(reason)}`);
  const isWaiting = reason instanceof AwaitingOthersError;
  if (!isWaiting) noteFailedHere(row);
  if (isOverServerLimit(reason)) noteRefusal(row);
  await markUpload(row, true);
  const isGivenUp =
    isUnsendable(reason) ||
    (isToBeExplained(reason) && (await dbService.isLeavingGroup(row.conversationId, row.user)));
  if (isGivenUp) await dbService.updateMessageRefused(row, row.user);
  const isLineBad = isTransferError(reason, "offline") || isTransferError(reason, "stalled");
  if (!isWaiting && !isLineBad && !isOneToOne(row.conversationId)) reportUnsealed(row, row.user);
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

async function uploadFiles(row: MessageRecord, key: string, signal: AbortSignal): Promise<Upload> {
  if (row.isMediaUploadingFailed) await markUpload(row, false);
  forgetRefusal(row);
  const message = await withPreparedMedia(row, signal);
  signal.throwIfAborted();
  return (await mediaEngine.load()).upload(message, { key, signal });
}

/**
 * Photos that are chosen together would reach the friend in the order of their sizes. So each
 * counts as ready only once those before it are ready, or have failed.
 */
async function inOrder(row: MessageRecord, uploading: Promise<Upload>): Promise<Upload> {
  if (row.type === EMsgTypes.image) {
    const chat = `${row.user}:${row.conversationId}`;
    const othersToo = photosInTurn(chat, () => Promise.allSettled([uploading]));
    await Promise.all([uploading, othersToo]);
  }
  return uploading;
}

async function upload(row: MessageRecord, key: string): Promise<void> {
  const ending = new AbortController();
  const { signal } = ending;
  function end(): void {
    ending.abort(new MessageRefusedError("The message was erased"));
    discardUpload(row);
  }
  const stopWatching = onErased(row, row.user, end);
  const unfollowSession = onSignedOut(row.user, () =>
    ending.abort(new ExpectedError("Signed out")),
  );
  startBackgroundTask();
  try {
    const stored = await inOrder(row, uploadFiles(row, key, signal));
    finished.set(idOf(row), { ...stored, key, isKept: within(UPLOAD_LASTS_MS), stopWatching });
  } catch (error) {
    // An erasure takes the file away before it is heard of here.
    if (!(await readLiving(row, row.user))) end();
    stopWatching();
    signal.throwIfAborted();
    throw error;
  } finally {
    unfollowSession();
    stopBackgroundTask();
    reportTransfer(row, undefined);
  }
  if (!(await readLiving(row, row.user))) end();
  signal.throwIfAborted();
  assertSignedIn(row.user);
  // Not waited for: this never fails, and is written before the sender reads the row again.
  void dbService.uploadMediaDone(row);
}

export function isUploaded(row: MessageRecord): boolean {
  return finished.has(idOf(row));
}

/** The row's upload, unless it is gone or lies under an older key. */
function uploadUnder(key: string, row: MessageRecord): Upload | undefined {
  const upload = finished.get(idOf(row));
  return upload?.key === key && upload.isKept() ? upload : undefined;
}

/** Uploads the row's files under `key`, unless they are up already. Callers share one upload. */
export function prepare(row: MessageRecord, key: string): Promise<void> {
  return running(idOf(row), async () => {
    if (uploadUnder(key, row)) return;
    discardUpload(row);
    await upload(row, key);
  });
}

function travellingContent({ type, content }: MessageRecord, path: string): string {
  if (type === EMsgTypes.multiImages) return JSON.stringify([path]);
  const text = hasTrait(type, "captioned") && visualContentOf(content).text;
  return text ? JSON.stringify({ path, text }) : path;
}

/** The row as it travels. Null unless its files are up. */
export function withUpload(row: MessageRecord, key: string): OutgoingMessage | null {
  const upload = uploadUnder(key, row);
  if (!upload) return null;
  return { ...row, content: travellingContent(row, upload.address), fileUrl: upload.fileUrl };
}
