/** No video goes up as it was picked: a camera writes the place into it. */
import { createKeyedQueue } from "@/core/async/serial";
import { logFailure, tolerate } from "@/core/debugLog";
import { inMegabytes } from "@/core/helpers/files";
import { resolveMediaPath, stillPathOf } from "@/core/media/mediaPaths";
import { beginStage } from "@/core/media/progress";
import { dbService } from "@/db";
import { type CompressionPlan, device, type VideoJob } from "@/device";
import { TransferError } from "@/device/transfer/types";
import { EMsgTypes } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";
import { recordFrom } from "@/wire/json";
import { type MessageRecord, visualContentOf } from "@/wire/records/message";
import { planCompression } from "./compressionPlan";
import { readLiving } from "./erasure";
import { contentWith, isOnPhone, unlessGone, withLooseFiles } from "./localFiles";

/** A compressor that gives up tends to leave a stub rather than fail. */
const SMALLEST_OUTPUT_BYTES = 10_240;

/** What a new video's `metaData` holds. It travels unencrypted, so it tells nothing of the file. */
export function compressionWish(compressionQuality: "COMPRESSED" | "ORIGINAL") {
  return { metaCompresion: { compressionQuality, needsCompression: true } };
}

/** Resolves the output's size, or nothing when this phone can't compress that video. */
async function compress(from: string, to: string, plan: CompressionPlan, job: VideoJob) {
  try {
    await device.videos.compressVideo(from, to, plan, job);
    const { size, duration, width, height } = await device.videos.getVideoMetaData(to);
    if (size >= SMALLEST_OUTPUT_BYTES && duration && width && height) return size;
    throw new ExpectedError("The compressed video is unusable");
  } catch (error) {
    job.signal?.throwIfAborted();
    logFailure("Compressing a video", error);
    return undefined;
  }
}

/** Resolves the record of what was done: seconds and megabytes, with two decimals. */
async function rewrite(message: MessageRecord, from: string, to: string, signal: AbortSignal) {
  const job = { signal, onProgress: beginStage(message, "compressing") };
  const facts = await device.videos.getVideoMetaData(from);
  const originalSize = inMegabytes(facts.size);
  const wantsOriginal =
    recordFrom(message.metaData.metaCompresion).compressionQuality === "ORIGINAL";
  const plan = wantsOriginal ? null : planCompression(facts);

  const startedAt = Date.now();
  const size = plan && (await compress(from, to, plan, job));
  if (size) {
    const compressionTime = ((Date.now() - startedAt) / 1000).toFixed(2);
    return { compressionTime, originalSize, compressedSize: inMegabytes(size), skipped: false };
  }
  await device.videos.remuxVideo(from, to, job);
  const unchanged = { compressionTime: "0", originalSize, compressedSize: originalSize };
  return { ...unchanged, skipped: true, ...((wantsOriginal || plan) && { original: true }) };
}

interface Rewritten {
  path: string;
  outcome: Awaited<ReturnType<typeof rewrite>>;
}

/** One video that went to several chats, and the copy that was rewritten last. */
interface Shared {
  original: string;
  done?: Rewritten;
}

/** Shared videos by the path of each copy. Copies that are never sent stay here until newer ones push them out. */
const sharedBy = new Map<string, Shared>();
const MOST_COPIES = 1000;
const inTurn = createKeyedQueue();

/** Rewriting takes minutes, so one of these copies does it for all. */
export function noteCopies(paths: readonly string[]): void {
  const [original = "", ...others] = paths;
  if (others.length === 0) return;
  const shared = { original };
  for (const path of paths) sharedBy.set(path, shared);
  for (const path of [...sharedBy.keys()].slice(0, -MOST_COPIES)) sharedBy.delete(path);
}

/** False once the message that has it was erased. */
async function takeCopy({ path }: Rewritten, to: string): Promise<boolean> {
  const copying = unlessGone(path, device.files.copy(path, to)).then(() => true);
  return tolerate("Copying a rewritten video", copying, false);
}

function rewriteOnce(message: MessageRecord, from: string, to: string, signal: AbortSignal) {
  const shared = sharedBy.get(from);
  if (!shared) return rewrite(message, from, to, signal);
  return inTurn(shared.original, async () => {
    signal.throwIfAborted();
    const { done } = shared;
    const isCopied = done && (await takeCopy(done, to));
    const outcome = isCopied ? done.outcome : await rewrite(message, from, to, signal);
    shared.done = { path: to, outcome };
    sharedBy.delete(from);
    return outcome;
  });
}

/** Keeps the video's still, so that its bubble shows the same picture until there is a new one. */
async function keepStill(from: string, to: string): Promise<void> {
  const { files } = device;
  const still = stillPathOf(from);
  if (!(await files.exists(still))) return;
  await files.copy(still, stillPathOf(to)).catch(async (error: unknown) => {
    // If the still is gone, the message was erased meanwhile.
    if (await files.exists(still)) throw error;
  });
}

/**
 * Puts a compressed or, failing that, a cleaned copy in place of the message's file, and notes it on
 * the row so that a resend doesn't do it again. Rejects when there could be neither.
 */
export function prepareVideoForResend(
  message: MessageRecord,
  signal: AbortSignal,
): Promise<MessageRecord> {
  const { type, user } = message;
  return withLooseFiles(type, async (loose) => {
    const from = resolveMediaPath(visualContentOf(message.content).path);
    if (!from || !(await isOnPhone(from))) throw new TransferError("missing");
    const to = await loose.name("mp4");
    const metaCompression = await rewriteOnce(message, from, to, signal);
    await tolerate("Keeping a video's still", keepStill(from, to));

    // Rewriting took long, and the caption may have been edited meanwhile.
    const row = await readLiving(message, user);
    if (!row) throw new TransferError("missing");
    const content = contentWith(row, [to]);
    const prepared = { ...row, content, metaData: { ...row.metaData, metaCompression } };
    await dbService.inOneCommit(() =>
      Promise.all([
        dbService.updateMessagebyId(prepared, user),
        loose.keep([to]),
        loose.release(from),
      ]),
    );
    // If the message was erased between the read and the write, the copy is still there.
    if (!(await readLiving(message, user))) await loose.release(to);
    return prepared;
  });
}

/** Makes the local files of an unsent message ready for their upload. */
export async function withPreparedMedia(
  message: MessageRecord,
  signal: AbortSignal,
): Promise<MessageRecord> {
  const isAsPicked = message.type === EMsgTypes.video && !message.metaData.metaCompression;
  return isAsPicked ? prepareVideoForResend(message, signal) : message;
}
