import { isSpecialNumber } from "@/core/helpers/people";
import { createChatID } from "@/wire/chatId";
import type { MessageRecord } from "@/wire/records/message";

/** Erased for everyone: only its marker is left. */
export function isErased({ isMsgDeleted, isDeleted }: MessageRecord): boolean {
  return isMsgDeleted || isDeleted;
}

/** Its content never reached this phone, or can't be decrypted yet. */
export function isUnreadable(message: MessageRecord): boolean {
  return !isErased(message) && (message.isDecryptionFailed || !message.isMediaAvailable);
}

export function isNoteToSelf({ conversationId, user }: MessageRecord): boolean {
  return conversationId === createChatID(user, user);
}

export function canBeAnswered(message: MessageRecord): boolean {
  return !isErased(message) && !message.isDecryptionFailed && !isSpecialNumber(message.user);
}

export function hasReactions({ reactions }: MessageRecord): boolean {
  return Object.values(reactions).some((users) => users.length > 0);
}
