/** A tap on a quoted picture, video or document hands it to its viewer. */
import { EListners } from "@/core/channels";
import { triggerRepliedMsgBubbleTimerChannel } from "@/core/channels/messageMenus";
import { emitLocalEvent } from "@/core/events";
import { getFileExtension } from "@/core/helpers/files";
import { pathFinder } from "@/core/media/mediaPaths";
import { askModal } from "@/core/modals";
import { loadAllImages } from "@/services/chat/contents";
import type { MessageRecord } from "@/wire/records/message";
import { isDisappearing } from "../bubbles/disappearing/expiry";
import { partnerOf } from "../session/peer";
import type { ChatState } from "../session/state";

async function galleryAround(message: MessageRecord, { peer, chatId }: ChatState) {
  const alone = { selectedMsg: 0, allMessasges: [message] };
  if (message.isMine && message.metaData.viewOnce) return alone;
  emitLocalEvent(triggerRepliedMsgBubbleTimerChannel(message.created));
  if (isDisappearing(message)) return { ...alone, created: message.created, isBubbleMessage: true };
  const allMessasges = await (peer.kind === "person"
    ? loadAllImages(peer.person.userNumber)
    : loadAllImages("", chatId));
  const place = allMessasges.findIndex(({ id }) => id === message.id);
  return { selectedMsg: Math.max(place, 0), allMessasges };
}

export async function openMediaViewer(message: MessageRecord, state: ChatState) {
  emitLocalEvent(EListners.audio_message_listner, "");
  void askModal("ChatMediaModal", "onPress", {
    otherUser: partnerOf(state) ?? state.chat,
    ...(await galleryAround(message, state)),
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
