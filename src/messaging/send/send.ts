import { requireCurrentUser } from "@/core/account";
import { globalState } from "@/core/globalState";
import { dbService } from "@/db";
import { createChatID } from "@/wire/chatId";
import { hasTrait } from "@/wire/messageTypes";
import type { ChatConfigReply } from "@/wire/socket/replies";
import { getFriendFromServer, requireKeyedFriend } from "../friends/lookup";
import { controlEnvelope, type OutgoingMessage, sealedEnvelope, wireMessageOf } from "./envelope";
import { confirmAcknowledgement, markSent, sendEventually } from "./handOver";
import { type Route, type RowOptions, sendInOrder } from "./outbox";

export interface SendOptions extends RowOptions {
  to: string;
}

function routeOf({ conversationId }: OutgoingMessage, to: string): Route {
  const account = requireCurrentUser();
  if (conversationId !== createChatID(account, to)) {
    throw new Error("The message belongs to another chat");
  }
  return { account, chatId: conversationId, to };
}

/** Whether the queue of unsent rows would offer this message again. */
function waitsAsRow({ type, content, isMsgSent }: OutgoingMessage): boolean {
  return !hasTrait(type, "unmarked") && content !== "" && !isMsgSent;
}

async function resend(route: Route, message: OutgoingMessage, options: RowOptions) {
  try {
    // Mostly it failed because the friend has a new key.
    await getFriendFromServer(route.to, route.account);
    const reply = await sendInOrder(route, message, options);
    await dbService.updateIsMessageDeliveredOnResend(message, route.account);
    return reply;
  } finally {
    delete globalState.activeResendMessages[message.created];
  }
}

/**
 * Encrypts and sends a message that the caller has stored, and resolves with the server's
 * acknowledgement. When it rejects the row stays unsent, and is tried again.
 */
export async function addMessage(
  message: OutgoingMessage,
  { to, ...options }: SendOptions,
): Promise<ChatConfigReply> {
  const route = routeOf(message, to);
  if (options.isResend) return resend(route, message, options);
  if (waitsAsRow(message)) return sendInOrder(route, message, options);

  const friend = await requireKeyedFriend(to, route.account);
  const conversation = await dbService.getConversationsbyId(route.chatId, route.account);
  const envelope = await sealedEnvelope(message, { friend, conversation }, options);
  return sendEventually(envelope, async () =>
    hasTrait(message.type, "unmarked")
      ? confirmAcknowledgement(message)
      : markSent(message, route.account),
  );
}

/** Sends a stored lock or timer notice, which is neither encrypted nor announced by a push. */
export async function sendPlainMessage(
  message: OutgoingMessage,
  to: string,
): Promise<ChatConfigReply> {
  const route = routeOf(message, to);
  if (waitsAsRow(message)) return sendInOrder(route, message);
  const envelope = controlEnvelope(to, wireMessageOf(message, route.account));
  return sendEventually(envelope, () => markSent(message, route.account));
}

export function addBubbleSetting(setting: OutgoingMessage, to: string): Promise<ChatConfigReply> {
  return sendPlainMessage({ ...setting, content: "" }, to);
}
