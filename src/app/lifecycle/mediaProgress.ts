/*
 * Turns progress events into local events, and saves how far uploads and downloads have come. The
 * creation time of a message picks its channel, so that only its own listeners hear of it. The
 * database write isn't waited for.
 */
import { downloadProgressChannel, EListners, mediaProgressChannel } from "@/core/channels";
import type { TransferProgress } from "@/core/channels/app";
import { inBackground } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { isUploadStalled } from "@/core/media/transfers";
import { dbService } from "@/db";

const COMPLETE = 100;

/** Passes on how far a transfer or a compression has come, to its bubble and its row. */
export function relayMediaProgress(event: TransferProgress): void {
  switch (event.type) {
    case "upload":
    case "download": {
      const { conversationId, time: created, mediaProgress } = event;
      const isUpload = event.type === "upload";
      // A stalled upload is not passed on, nor is a download that is done: 99 is still announced
      // and saved, 100 is not.
      if (isUpload ? isUploadStalled(created) : mediaProgress === COMPLETE) return;
      const channelOf = isUpload ? mediaProgressChannel : downloadProgressChannel;
      emitLocalEvent(channelOf(created), { mediaProgress });
      const saved = dbService.updateMessagebyTime({ conversationId, created, mediaProgress });
      inBackground("Saving the progress", saved);
      return;
    }
    case "videoCompression":
      emitLocalEvent(EListners.videoCompression, event);
      return;
    case "videoCompressionFfmpeg": {
      const { messageTime, compressionProgress = 0 } = event;
      const progress = { compressionProgress, isCompressing: true, mediaProgress: 0 };
      // Without a message time there is no channel to choose, so the event is dropped.
      if (messageTime) emitLocalEvent(mediaProgressChannel(messageTime), progress);
    }
  }
}
