import { requireCurrentUser } from "@/core/account";
import { getUniqueMessageTime } from "@/core/time/clock";
import type { Travelling } from "@/db/messages/written";
import { cryptoService } from "@/transport";
import { ECALLSTATES, EMsgSendTypes, ESocketChatConfigEvents } from "@/wire/enums";
import { hasTrait, isSealedChange } from "@/wire/messageTypes";
import type { ConversationRecord } from "@/wire/records/conversation";
import type { FriendProfile, FriendRecord } from "@/wire/records/friend";
import type { MessageRecord } from "@/wire/records/message";
import type { ChatConfigEnvelope, WireMessage } from "@/wire/socket/chatConfig";
import { getChatPushType, getPushObject, validateConversationToken } from "./push";

type RequestState = Pick<ConversationRecord, "isInFriendsSpam"> | null;

/** A message record as a sender needs it; every stored row is one. */
export type OutgoingMessage = Pick<
  MessageRecord,
  "conversationId" | "created" | "type" | "content"
> &
  Partial<MessageRecord> & { isAudio?: boolean; fileUrl?: string };

export interface EnvelopeOptions {
  /** The envelope's kind, where the caller knows better than `envelopeKind`. */
  type?: ESocketChatConfigEvents;
  isPendingMessage?: boolean;
  /** Nobody is notified of the message. */
  isSilent?: boolean;
  /** Of a message that has left before, and takes its old place. All others are dated as they leave. */
  time?: string | undefined;
  /** The server refuses the message if the friend has another key by now. The caller then seals it anew. */
  isKeyCompared?: boolean;
  /** The friend's key for which the message was refused. It isn't compared again, or that could go on for ever. */
  refusedKey?: string | undefined;
}

function envelopeKind(
  { allowMessages, imHisFriend }: FriendProfile,
  conversation: RequestState,
): ESocketChatConfigEvents {
  const isWelcome = allowMessages === ECALLSTATES.ALLOW_EVERYONE || imHisFriend;
  return isWelcome || !conversation?.isInFriendsSpam
    ? ESocketChatConfigEvents.CREATE
    : ESocketChatConfigEvents.SPAM_MESSAGE;
}

function jsonOrEmpty(record: object | undefined): string {
  return record && Object.keys(record).length > 0 ? JSON.stringify(record) : "";
}

/** Names each field, so that nothing else of a row (paths, keys, translations) can leave. */
export function wireMessageOf(
  message: OutgoingMessage,
  user: string,
  // A chat shows one message for each time, so two that leave together must not share one.
  time = String(getUniqueMessageTime()),
): WireMessage & Travelling {
  return {
    conversationId: message.conversationId,
    content: message.content,
    bubbleMessageAddedTime: message.bubbleMessageAddedTime ?? "",
    created: message.created,
    duration: String(message.duration ?? 0),
    imageMetaData: jsonOrEmpty(message.imageMetaData),
    messageType: message.messageType || EMsgSendTypes.normal,
    id: message.created,
    time,
    type: message.type,
    user,
    metaData: jsonOrEmpty(message.metaData),
    isAudio: message.isAudio,
    fileUrl: message.fileUrl,
  };
}

/** An envelope of which nobody is notified. */
export function controlEnvelope(to: string, message: WireMessage): ChatConfigEnvelope {
  return {
    type: ESocketChatConfigEvents.CREATE,
    to,
    id: message.id,
    from: message.user,
    pushData: null,
    message,
    conversationId: message.conversationId,
  };
}

/** The full envelope, with the content encrypted for `friend`. Rejects when it can't be. */
export async function sealedEnvelope(
  message: OutgoingMessage,
  { friend, conversation }: { friend: FriendRecord; conversation: RequestState },
  options: EnvelopeOptions = {},
): Promise<ChatConfigEnvelope> {
  const { type = envelopeKind(friend, conversation), isPendingMessage, isSilent } = options;
  const from = requireCurrentUser();
  const { conversationId } = message;
  const [{ pushToken, syncToken }, content] = await Promise.all([
    validateConversationToken(conversationId, from),
    cryptoService.encryptMessage({ message: message.content, secretKey: friend.secretKey }),
  ]);
  // Of a change to a message, the server doesn't refuse an outdated one. It asks for another.
  const isCompared =
    isSealedChange(message.type) ||
    (options.isKeyCompared && options.refusedKey !== friend.publicKey);
  const isUnpushed =
    isSilent || hasTrait(message.type, "unpushed") || conversation?.isInFriendsSpam;
  return {
    ...controlEnvelope(
      friend.userNumber,
      wireMessageOf({ ...message, content }, from, options.time),
    ),
    type,
    isNotificationEnabled: true,
    pushData: isUnpushed ? null : getPushObject(message, friend, conversationId),
    pushToken,
    tokenBasePush: true,
    syncPushToken: syncToken,
    pushType: getChatPushType(message.type),
    isPendingMessage,
    ...(isCompared && { sealedFor: friend.publicKey }),
  };
}
