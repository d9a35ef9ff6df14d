/** Prepares the local files of an unsent media message again, and hands it to its sender. */
import { mediaProgressChannel } from "@/core/channels";
import { getAccurateTime } from "@/core/clock";
import { inBackground, logFailure } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { pathFinder, replaceUrlYarvo } from "@/core/media/mediaPaths";
import { dbService } from "@/db";
import { device } from "@/device";
import { toBase64 } from "@/wire/bytes";
import { EMsgTypes } from "@/wire/enums";
import type { FriendRecord } from "@/wire/records/friend";
import { type MessageRecord, mediaPathsOf, visualContentOf } from "@/wire/records/message";
import type { MediaMessage, SendTarget } from "../engines";
import { requireMediaTransfer } from "../send/uploads";
import { prepareVideoForResend } from "./video";

export async function base64fromLocalFilePath(path: string): Promise<string> {
  const file = await device.files.read(replaceUrlYarvo(path.replace("/Yarvo//Yarvo", "/Yarvo/")));
  return toBase64(new Uint8Array(await file.arrayBuffer()));
}

export function withLocalMedia(message: MessageRecord): MediaMessage {
  switch (message.type) {
    case EMsgTypes.image:
    case EMsgTypes.video: {
      const { path, text = "" } = visualContentOf(message.content);
      return { ...message, extraData: { path: pathFinder(path), text } };
    }
    case EMsgTypes.voice:
    case EMsgTypes.file:
      return { ...message, extraData: pathFinder(message.content) };
    default:
      return message;
  }
}

async function prepared(message: MessageRecord): Promise<MediaMessage> {
  if (message.type === EMsgTypes.video && !message.metaData.metaCompression) {
    try {
      return await prepareVideoForResend(message);
    } catch (error) {
      logFailure("Compressing a video", error);
    }
  }
  return withLocalMedia(message);
}

async function resendPendingMedia(message: MessageRecord, target: SendTarget): Promise<void> {
  const { conversationId, user } = message;
  const media = requireMediaTransfer();
  await media.addImage(await prepared(message), { ...target, isPendingMessage: true });
  await dbService.updateConversationUpdated(conversationId, getAccurateTime(), user);
}

async function resendPendingMultiImage(message: MessageRecord, target: SendTarget): Promise<void> {
  const content: { data: string }[] = [];
  for (const path of mediaPathsOf(message)) {
    content.push({ data: await base64fromLocalFilePath(pathFinder(path)) });
  }
  await requireMediaTransfer().addMultipleImage({ ...message, content }, target, (progress) => {
    const mediaProgress = progress === "completed" ? 100 : Math.trunc(progress);
    if (mediaProgress === 100)
      inBackground("Marking an upload", dbService.uploadMediaDone(message));
    emitLocalEvent(mediaProgressChannel(message.time), { mediaProgress });
  });
}

async function resendPendingVemmoFile(message: MessageRecord, friend: FriendRecord): Promise<void> {
  const media = requireMediaTransfer();
  const { fileExtension, size, fileName, vemmoID, fileType } = message.metaData;
  await media.uploadMediaFileFromVemmo(message, friend, {
    path: message.content,
    key: message.vemmoMeta,
    metaData: { fileExtension, size, fileName, vemmoID, fileType },
  });
  await media.sendVemmoMetaToSingleUser(message, friend);
}

export function resendUpload(message: MessageRecord, target: SendTarget): Promise<void> {
  if (message.type === EMsgTypes.multiImages) return resendPendingMultiImage(message, target);
  if (message.type === EMsgTypes.vemmoMediaFile) {
    return resendPendingVemmoFile(message, target.friend);
  }
  return resendPendingMedia(message, target);
}
