/** Sends messages that are stored already. */
import { requireCurrentUser } from "@/core/account";
import { tolerate } from "@/core/debugLog";
import { getUniqueMessageTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { createChatID, partnerInChat } from "@/wire/chatId";
import { hasTrait } from "@/wire/messageTypes";
import type { MessageKey, MessageRecord } from "@/wire/records/message";
import { getFriendFromServer, requireKeyedFriend, settleFriend } from "../friends/lookup";
import {
  controlEnvelope,
  type OutgoingMessage,
  sealedEnvelope,
  wireMessageOf,
} from "../outbox/envelope";
import {
  confirmAcknowledgement,
  MessageRefusedError,
  markSent,
  sendEventually,
} from "../outbox/handOver";
import { sendInOrder } from "../outbox/queue";
import type { Route, SealOptions } from "../outbox/sealer";

export interface SendOptions extends SealOptions {
  to: string;
}

function routeOf({ conversationId }: OutgoingMessage, to: string): Route {
  const account = requireCurrentUser();
  if (conversationId !== createChatID(account, to)) {
    throw new Error("The message belongs to another chat");
  }
  return { account, chatId: conversationId };
}

/** Whether the queue of unsent rows would offer this message again. */
function waitsAsRow({ type, content, isMsgSent }: OutgoingMessage): boolean {
  return !hasTrait(type, "unmarked") && content !== "" && !isMsgSent;
}

/** Puts a failed message of a pair or a group back into the queue, and at the end of its chat. */
export async function queueAgain(message: MessageKey): Promise<MessageRecord> {
  const account = requireCurrentUser();
  const key = { ...message, user: account };
  await dbService.queueMessageAgain(key, String(getUniqueMessageTime()), account);
  const queued = await dbService.getMessagebyCreated(key, account);
  if (!queued) throw new MessageRefusedError("The message was erased");
  return queued;
}

/**
 * Sends a failed message of a pair or a group again. If this rejects, the message still goes by itself, unless it
 * shows as failed once more.
 */
export async function resendMessage(message: OutgoingMessage): Promise<void> {
  const account = requireCurrentUser();
  const chatId = message.conversationId;
  const queued = await queueAgain(message);
  // Mostly the message failed because the friend has a new key.
  const friend = partnerInChat(chatId, account);
  if (friend) await tolerate("Refreshing a friend", getFriendFromServer(friend, account));
  await sendInOrder({ account, chatId }, queued, { isResend: true });
}

/**
 * Encrypts and sends a message that the caller has stored, and resolves once the server has
 * it. When it rejects the row stays unsent, and is tried again.
 */
export async function addMessage(
  message: OutgoingMessage,
  { to, ...options }: SendOptions,
): Promise<void> {
  const route = routeOf(message, to);
  if (options.isResend) return resendMessage(message);
  if (waitsAsRow(message)) return sendInOrder(route, message, options);

  await settleFriend(to, route.account);
  const friend = await requireKeyedFriend(to, route.account);
  const conversation = await dbService.getConversationsbyId(route.chatId, route.account);
  const envelope = await sealedEnvelope(message, { friend, conversation }, options);
  await sendEventually(envelope, async () =>
    hasTrait(message.type, "unmarked")
      ? confirmAcknowledgement(message)
      : markSent(message, route.account),
  );
}

/** Sends a stored lock or timer notice, which is neither encrypted nor announced by a push. */
export async function sendPlainMessage(message: OutgoingMessage, to: string): Promise<void> {
  const route = routeOf(message, to);
  if (waitsAsRow(message)) return sendInOrder(route, message);
  const envelope = controlEnvelope(to, wireMessageOf(message, route.account));
  await sendEventually(envelope, () => markSent(message, route.account));
}

export function addBubbleSetting(setting: OutgoingMessage, to: string): Promise<void> {
  return sendPlainMessage({ ...setting, content: "" }, to);
}
