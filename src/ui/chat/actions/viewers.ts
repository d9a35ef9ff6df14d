/** A tap on a quoted picture, video or document hands it to its viewer. */
import { EListners } from "@/core/channels";
import { triggerRepliedMsgBubbleTimerChannel } from "@/core/channels/messageMenus";
import { emitLocalEvent } from "@/core/events";
import { getFileExtension } from "@/core/helpers/files";
import { pathFinder } from "@/core/media/mediaPaths";
import { askModal } from "@/core/modals";
import { loadAllImages } from "@/services/chat/contents";
import type { FriendProfile } from "@/wire/records/friend";
import type { MessageRecord } from "@/wire/records/message";
import { isDisappearing } from "../bubbles/disappearing/expiry";

async function galleryAround(message: MessageRecord, { userNumber }: FriendProfile) {
  const alone = { selectedMsg: 0, allMessasges: [message] };
  if (message.isMine && message.metaData.viewOnce) return alone;
  emitLocalEvent(triggerRepliedMsgBubbleTimerChannel(message.created));
  if (isDisappearing(message)) return { ...alone, created: message.created, isBubbleMessage: true };
  const allMessasges = await loadAllImages(userNumber);
  const place = allMessasges.findIndex(({ id }) => id === message.id);
  return { selectedMsg: Math.max(place, 0), allMessasges };
}

export async function openMediaViewer(message: MessageRecord, otherUser: FriendProfile) {
  emitLocalEvent(EListners.audio_message_listner, "");
  void askModal("ChatMediaModal", "onPress", {
    otherUser,
    ...(await galleryAround(message, otherUser)),
  });
}

export function openDocumentViewer({ content, imageMetaData }: MessageRecord): void {
  const url = pathFinder(content, { asDocumentUrl: true });
  void askModal("DocumentModal", "callBack", {
    url,
    fileName: imageMetaData.fileName ?? "",
    fileType: getFileExtension(url),
  });
}
