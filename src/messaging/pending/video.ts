/*
 * Takes the video of an unsent message, measures it, and has it compressed if its size and bitrate
 * call for that. The outcome is written to the message's row either way, and the updated row is
 * returned for the upload. An error or an abort on the way leaves the row as it was, so a later
 * attempt starts again from the picked file.
 */
import { pathFinder } from "@/core/media/mediaPaths";
import { beginStage } from "@/core/media/progress";
import { dbService } from "@/db";
import type { Following } from "@/device/transfer/types";
import { ExpectedError } from "@/wire/expected";
import { type MessageRecord, visualContentOf } from "@/wire/records/message";
import type { CompressionPlan, MetaCompression } from "../engines";
import { videoEngine } from "../engines";
import { MEGABYTE, planCompression } from "./compressionPlan";

/** A compressor that gives up tends to leave a stub rather than fail. */
const SMALLEST_OUTPUT_BYTES = 10_240;

const inMegabytes = (bytes: number) => (bytes / MEGABYTE).toFixed(2);

/**
 * The output is measured before it is moved, so a stub is never stored. A missing or zero duration
 * counts as unusable too.
 */
async function compress(path: string, plan: CompressionPlan, following: Following) {
  const video = await videoEngine.load();
  const output = await video.compressVideo(path, plan, following);
  const facts = await video.getVideoMetaData(output);
  if (facts.size < SMALLEST_OUTPUT_BYTES || !facts.duration) {
    throw new ExpectedError("The compressed video is unusable");
  }
  return { facts, stored: await video.moveVideoToConatiner(output) };
}

/** Saved on the row, so that a later resend doesn't compress again. */
async function record(message: MessageRecord, metaCompression: MetaCompression, path: string) {
  // Compressing takes long, and the caption may have been edited meanwhile.
  const row = (await dbService.getMessagebyCreated(message, message.user)) ?? message;
  // Path and caption share one JSON string, so the fresh caption has to be packed again with the
  // new path.
  const content = JSON.stringify({ path, text: visualContentOf(row.content).text ?? "" });
  const recorded = { ...row, content, metaData: { ...row.metaData, metaCompression } };
  await dbService.updateMessagebyId(recorded, message.user);
  return recorded;
}

export async function prepareVideoForResend(
  message: MessageRecord,
  signal: AbortSignal,
): Promise<MessageRecord> {
  const { path: storedPath } = visualContentOf(message.content);
  // The resolved path serves for reading the file; if nothing is compressed, the row gets its
  // stored path back.
  const path = pathFinder(storedPath);
  const original = await (await videoEngine.load()).getVideoMetaData(path);
  const originalSize = inMegabytes(original.size);

  // For example, 12,000,000 bytes over 10 s measure 9.6 Mbit/s. With a longer side of 1920 the
  // target is 8 Mbit/s, but 0.8 of the measured rate is lower, so the plan is 7.68 Mbit/s at a
  // side of 1280.
  const plan = planCompression(original);
  if (!plan) {
    const meta = {
      compressionTime: "0",
      originalSize,
      compressedSize: originalSize,
      skipped: true,
    };
    return record(message, meta, storedPath);
  }

  const startedAt = Date.now();
  const onProgress = beginStage(message, "compressing");
  const { facts, stored } = await compress(path, plan, { onProgress, signal });
  const compressionMeta = {
    compressionTime: ((Date.now() - startedAt) / 1000).toFixed(2),
    originalSize,
    compressedSize: inMegabytes(facts.size),
    skipped: false,
  };
  return record(message, compressionMeta, stored);
}
