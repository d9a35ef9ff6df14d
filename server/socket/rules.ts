import { ECALLSTATES, EMsgTypes } from "@/wire/enums";
import { hasTrait, typesWith } from "@/wire/messageTypes";
import type { Member } from "../store/conversations";
import type { Profile } from "../store/profile";

const MESSAGES_INTO_A_REQUEST = 2;
export const MESSAGES_TO_A_STRANGER = 3;

/** What a person writes. It opens a chat, and counts towards the limits. */
export const CONTENT = typesWith("content");

/** All that a client may send. Every other type is the server's own word. */
export const CLIENT_TYPES = typesWith("relayed");

export const isContent = (type: EMsgTypes) => hasTrait(type, "content");
export const isCopiedToOwnDevices = (type: EMsgTypes) => hasTrait(type, "content", "amendment");

/** Content, and the lines that the app writes into a chat about something that happened. */
export const isShownInChat = (type: EMsgTypes) =>
  hasTrait(type, "content", "call", "capture", "invitation");

/** What goes when its chat is erased. */
export const CHAT_HISTORY = CLIENT_TYPES.filter(
  (type) => isShownInChat(type) || hasTrait(type, "amendment"),
);

/** How a receiver stands towards a sender. */
export interface Relation {
  receiver: Pick<Profile, "allowMessages" | "allowVoiceNotes">;
  /** The receiver has added the sender. */
  isFriend: boolean;
  /** The receiver has blocked the sender. */
  isBlocked: boolean;
  /** The sender has blocked the receiver. */
  isBlocking: boolean;
  /** Each one's side of their chat, if they have one. */
  sides: { sender: Member; receiver: Member } | null;
}

/** Whether the sender may start a chat or go on with one. */
export function mayWrite({ receiver, isFriend, isBlocked, isBlocking, sides }: Relation): boolean {
  if (isBlocked || isBlocking || receiver.allowMessages === ECALLSTATES.DISABLED) return false;
  if (isFriend || receiver.allowMessages !== ECALLSTATES.FRIENDS) return true;
  // "Friends only" keeps new people out; it doesn't end the chats that stand.
  return sides !== null && !sides.receiver.isDeleted;
}

export function isWelcome(type: EMsgTypes, relation: Relation): boolean {
  if (!isShownInChat(type)) return !relation.isBlocked;
  if (!mayWrite(relation)) return false;
  if (type !== EMsgTypes.voice) return true;
  const { allowVoiceNotes } = relation.receiver;
  return allowVoiceNotes === ECALLSTATES.FRIENDS
    ? relation.isFriend
    : allowVoiceNotes !== ECALLSTATES.DISABLED;
}

function limitOf({ receiver, isFriend, sides }: Relation): number {
  if (isFriend || !sides || sides.receiver.firstMessages.length > 0) return Infinity;
  if (sides.receiver.isSpam) return MESSAGES_INTO_A_REQUEST;
  // Under the other settings a chat that is no request has been accepted.
  return receiver.allowMessages === ECALLSTATES.ALLOW_EVERYONE ? MESSAGES_TO_A_STRANGER : Infinity;
}

/** A repeat of a message that was let through is let through again. */
export function isOverLimit(created: string, relation: Relation): boolean {
  const sent = relation.sides?.sender.firstMessages ?? [];
  return sent.length >= limitOf(relation) && !sent.includes(created);
}
