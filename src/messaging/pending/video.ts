import { mediaProgressChannel } from "@/core/channels";
import { emitLocalEvent } from "@/core/events";
import { pathFinder } from "@/core/media/mediaPaths";
import { dbService } from "@/db";
import { ExpectedError } from "@/wire/expected";
import { type MessageRecord, visualContentOf } from "@/wire/records/message";
import type { CompressionPlan, MediaMessage, MetaCompression } from "../engines";
import { mediaEngine } from "../engines";
import { MEGABYTE, planCompression } from "./compressionPlan";

/** A compressor that gives up tends to leave a stub rather than fail. */
const SMALLEST_OUTPUT_BYTES = 10_240;

const inMegabytes = (bytes: number) => (bytes / MEGABYTE).toFixed(2);

async function compress(path: string, plan: CompressionPlan, time: string, signal: AbortSignal) {
  const media = await mediaEngine.load();
  const report = (compressionProgress: number, isCompressing: boolean) =>
    emitLocalEvent(mediaProgressChannel(time), {
      compressionProgress,
      isCompressing,
      mediaProgress: 0,
    });
  try {
    const onProgress = (share: number) => report(Math.round(share * 100), true);
    const output = await media.compressVideo(path, plan, { onProgress, signal });
    const facts = await media.getVideoMetaData(output);
    if (facts.size < SMALLEST_OUTPUT_BYTES || !facts.duration) {
      throw new ExpectedError("The compressed video is unusable");
    }
    return { facts, stored: await media.moveVideoToConatiner(output) };
  } finally {
    report(100, false);
  }
}

/** Saved on the row, so that a later resend doesn't compress again. */
async function record(message: MessageRecord, metaCompression: MetaCompression, path: string) {
  // Compressing takes long, and the caption may have been edited meanwhile.
  const row = (await dbService.getMessagebyCreated(message, message.user)) ?? message;
  const content = JSON.stringify({ path, text: visualContentOf(row.content).text ?? "" });
  const recorded = { ...row, content, metaData: { ...row.metaData, metaCompression } };
  await dbService.updateMessagebyId(recorded, message.user);
  return recorded;
}

export async function prepareVideoForResend(
  message: MessageRecord,
  signal: AbortSignal,
): Promise<MediaMessage> {
  const { path: storedPath, text = "" } = visualContentOf(message.content);
  const path = pathFinder(storedPath);
  const original = await (await mediaEngine.load()).getVideoMetaData(path);
  const originalSize = inMegabytes(original.size);

  const plan = planCompression(original);
  if (!plan) {
    const meta = {
      compressionTime: "0",
      originalSize,
      compressedSize: originalSize,
      skipped: true,
    };
    return { ...(await record(message, meta, storedPath)), extraData: { path, text } };
  }

  const startedAt = Date.now();
  const { facts, stored } = await compress(path, plan, message.time, signal);
  const compressionMeta = {
    compressionTime: ((Date.now() - startedAt) / 1000).toFixed(2),
    originalSize,
    compressedSize: inMegabytes(facts.size),
    skipped: false,
  };
  const mime = `video/${stored.split(".").at(-1)}`;
  return {
    ...(await record(message, compressionMeta, stored)),
    extraData: { ...facts, path: pathFinder(stored), text, mime, compressionMeta },
  };
}
