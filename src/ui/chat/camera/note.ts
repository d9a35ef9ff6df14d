/*
 * Makes the note that a chat sends from a recorded clip. The device crops the clip and describes
 * the cropped file; a crop that fails is logged, and the clip goes on unchanged.
 */
import { logFailure } from "@/core/debugLog";
import { device } from "@/device";
import type { Video } from "@/services/pickers/videos";
import type { VideoNote } from "./open";

/** Pixels. */
export const NOTE_SIDE = 720;

async function inSquare({ file }: Video, signal: AbortSignal): Promise<Video | undefined> {
  try {
    const square = await device.videos.cropToSquare(file, NOTE_SIDE, { signal });
    return { ...(await device.videos.getVideoMetaData(square)), file: square };
  } catch (error) {
    // An abort has to reject here, or a cancelled crop would pass for a failed one and still yield
    // a note.
    signal.throwIfAborted();
    logFailure("Cropping a video note", error);
    return undefined;
  }
}

/** A phone that can't crop the clip sends it as it was recorded. */
export async function noteFrom(clip: Video, signal: AbortSignal): Promise<VideoNote> {
  const square = await inSquare(clip, signal);
  return {
    status: "send_video",
    image: square ?? clip,
    allowDownload: false,
    compressionQuality: "COMPRESSED",
    videoAlreadyProcessed: square !== undefined,
  };
}
