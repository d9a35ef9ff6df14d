/** The two ways an envelope gets to the server, and what follows its acknowledgement. */

import { withDeadline } from "@/core/async/deadline";
import { dbService } from "@/db";
import { socketService } from "@/transport";
import { EScoketEvents } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";
import type { MessageKey } from "@/wire/records/message";
import type { ChatConfigEnvelope } from "@/wire/socket/chatConfig";
import { type ChatConfigReply, chatConfigReplyShape } from "@/wire/socket/replies";
import { checked } from "@/wire/socket/shapes";
import { assertSignedIn } from "../friends/store";

const ACKNOWLEDGEMENT_DEADLINE_MS = 15_000;

/** This one message was not taken. Unlike a dead connection, it says nothing about the next. */
export class MessageRefusedError extends ExpectedError {
  override readonly name = "MessageRefusedError";
}

function acceptance(reply: unknown): ChatConfigReply {
  const accepted = checked(chatConfigReplyShape, reply);
  if (!accepted) throw new MessageRefusedError("The server refused the message");
  return accepted;
}

/** For a stored row, which is its own queue: now or not at all. */
export async function sendNow(envelope: ChatConfigEnvelope): Promise<ChatConfigReply> {
  assertSignedIn(envelope.from);
  return acceptance(await socketService.askServer(EScoketEvents.chatConfig, envelope));
}

/** For what no row stands for. The caller's wait ends; the envelope and `onAccepted` outlast it. */
export async function sendEventually(
  envelope: ChatConfigEnvelope,
  onAccepted?: () => Promise<void>,
): Promise<ChatConfigReply> {
  assertSignedIn(envelope.from);
  const answer = new Promise((resolve) =>
    socketService.emitSocketEvent(EScoketEvents.chatConfig, envelope, resolve),
  );
  const accepted = answer.then(async (reply) => {
    const result = acceptance(reply);
    await onAccepted?.();
    return result;
  });
  return withDeadline(accepted, ACKNOWLEDGEMENT_DEADLINE_MS, "Sending a message");
}

export function confirmAcknowledgement({ created }: MessageKey): void {
  socketService.emitSocketEvent(EScoketEvents.DELIVERY_ACKNOWLEDGEMENT, { created });
}

export async function markRefused(key: MessageKey, account: string): Promise<void> {
  await dbService.updateMessageRefused(key, account);
}

export async function markSent(key: MessageKey, account: string): Promise<void> {
  const { created, conversationId } = key;
  await Promise.all([
    dbService.updateMessgeSentTime(key, account),
    dbService.updateOnlyOneMessageByCreated(key, account),
  ]);
  assertSignedIn(account);
  confirmAcknowledgement(key);
  socketService.emitSocketEvent(EScoketEvents.UPDATE_SENT_STATUS, {
    messageId: created,
    chatId: conversationId,
  });
}
