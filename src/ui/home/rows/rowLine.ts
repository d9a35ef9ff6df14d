/** The line under a chat's name. */
import { authoredText, translateText } from "@/core/texts";
import { getMediaType, isAudioCallIn } from "@/messaging/chats/lines";
import type { IconName } from "@/ui/kit/icons/Icon";
import { EMsgSendTypes, EMsgTypes } from "@/wire/enums";
import { hasTrait, type TypeWith } from "@/wire/messageTypes";
import type { MessageRecord } from "@/wire/records/message";
import { isNoteToSelf } from "../partner";

export interface Preview {
  text: string;
  icon?: IconName;
  tone?: "draft" | "fading" | "missed";
}

export interface PreviewSource {
  /** With its content, where that may be shown. */
  message: MessageRecord | null;
  name: string;
  /** Said in place of the message's own words. Never of one that may not be read here. */
  line?: string | undefined;
  hasDraft: boolean;
  /** How many people ask to be let into the group. */
  asking: number;
  isLocked: boolean;
}

const ICONS: Record<TypeWith<"content">, IconName | undefined> = {
  [EMsgTypes.text]: undefined,
  [EMsgTypes.image]: "Image-01",
  [EMsgTypes.multiImages]: "Multiple-Images-01",
  [EMsgTypes.video]: "Video-01",
  [EMsgTypes.voice]: "Mic",
  [EMsgTypes.file]: "Document-01",
  [EMsgTypes.vemmoMediaFile]: "Document-01",
  [EMsgTypes.sticker]: "emoji",
  [EMsgTypes.shareContact]: "Contact",
  [EMsgTypes.groupLink]: "Link",
};

/** More than any row has room for. */
export const LONGEST_TEXT = 200;

function callPreview({ content }: MessageRecord): Preview {
  return isAudioCallIn(content)
    ? { icon: "Call-01", text: translateText("PREVIEW_AUDIO_CALL") }
    : { icon: "Video-01", text: translateText("PREVIEW_VIDEO_CALL") };
}

export const hasWords = ({ type, content, isDecryptionFailed }: MessageRecord) =>
  type === EMsgTypes.text && content !== "" && !isDecryptionFailed;

function messagePreview(message: MessageRecord, name: string, line?: string): Preview {
  const { type, content, isMine } = message;
  if (message.isMsgDeleted || message.metaData.deletedBy) {
    return { icon: "Block-01", text: translateText("PREVIEW_ERASED") };
  }
  const isMissed = message.messageType === EMsgTypes.missedCall && !isMine;
  if (type === EMsgTypes.missedCall || (type === EMsgTypes.acceptedCall && isMissed)) {
    const text = getMediaType({ type: EMsgTypes.missedCall }, content);
    return { icon: "phone-missed", tone: "missed", text };
  }
  if (type === EMsgTypes.acceptedCall) return callPreview(message);
  if (type === EMsgTypes.reaction && !isMine) {
    return { text: line ?? translateText("REACTED_ON_MESSAGE") };
  }
  // A disappearing message's clock starts when it is seen in the chat, so the list must not give
  // its words away.
  if (message.messageType === EMsgSendTypes.bubble) {
    const text = translateText("PREVIEW_DISAPPEARING");
    return { icon: "Disappearing-Message-01", tone: "fading", text };
  }
  if (line === undefined && hasWords(message)) {
    const text = content.slice(0, LONGEST_TEXT);
    const isToOthers = isMine && !isNoteToSelf(message.conversationId);
    return { text: isToOthers ? authoredText(translateText("YOU"), text) : text };
  }
  return {
    icon: hasTrait(type, "content") ? ICONS[type] : undefined,
    text: line ?? getMediaType(message, "", name),
  };
}

export function previewOf(source: PreviewSource): Preview {
  const { message, name, line, hasDraft, asking, isLocked } = source;
  if (isLocked) return { icon: "lock-closed", text: translateText("PREVIEW_LOCKED") };
  if (hasDraft) return { tone: "draft", text: translateText("DRAFT") };
  if (asking > 0) {
    return { icon: "PendingMembers", text: translateText("GROUP_JOIN_REQUESTS", asking) };
  }
  return message ? messagePreview(message, name, line) : { text: line ?? "" };
}
