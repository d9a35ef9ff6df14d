import type { TextKey } from "@/core/texts";
import { isOneToOne } from "@/wire/chatId";
import { hasTrait } from "@/wire/messageTypes";
import type { MessageRecord } from "@/wire/records/message";
import { isNoteToSelf } from "./states";

/** Which of the three marks are filled. */
export type Marks = readonly [stored: boolean, sent: boolean, delivered: boolean];

/** The file of a message that has arrived may have been on its way up once more. */
export function hasUploadFailed(message: MessageRecord): boolean {
  return message.isMine && message.isMediaUploadingFailed && !message.isMsgSent;
}

/** Whether the server refused the message, or a phone couldn't read it. */
export function wasRefused(message: MessageRecord): boolean {
  return message.isMine && (!message.isMessageDelivered || message.isMediaDeliveryFailed);
}

export const hasFailed = (message: MessageRecord) =>
  hasUploadFailed(message) || wasRefused(message);

/** Whether the message's file still has to go up, tried or not. */
export function hasFileToSend(message: MessageRecord): boolean {
  const { type, isMine, myOwnSyncMessage, isMsgSent } = message;
  const isUp = message.isMediaUploaded && !message.isMediaUploadingFailed;
  return isMine && !myOwnSyncMessage && !isUp && !isMsgSent && hasTrait(type, "uploaded");
}

/** Whether anybody may have the message. Without an answer from the server it may have gone all the same. */
export function mayHaveLeft(message: MessageRecord): boolean {
  if (wasRefused(message)) return false;
  return message.isMsgSent || message.isMediaUploaded || !hasTrait(message.type, "uploaded");
}

/**
 * Without a connection no file goes out. The next connection tries it, unless it never can go: a
 * file that has failed waits until then.
 */
export function waitsForConnection(message: MessageRecord, hasHadItsTry: boolean): boolean {
  return !hasHadItsTry && hasFileToSend(message) && message.isMessageDelivered;
}

export function marksOf(message: MessageRecord, hasHadItsTry = true): Marks {
  const isWell = !hasFailed(message) || waitsForConnection(message, hasHadItsTry);
  if (isNoteToSelf(message)) return [isWell, true, true];
  const isPair = isOneToOne(message.conversationId);
  const deliveredAt = isPair ? message.lastDelivered : message.deliveredTime;
  return [isWell, isWell && message.isMsgSent, isWell && deliveredAt !== null];
}

export function marksLabel([stored, sent, delivered]: Marks): TextKey {
  if (!stored) return "NOT_DELIVERED";
  if (delivered) return "MARK_DELIVERED";
  return sent ? "MARK_SENT" : "MARK_SENDING";
}
