import { requireCurrentUser } from "@/core/account";
import { cryptoService, socketService } from "@/transport";
import { EScoketEvents } from "@/wire/enums";
import type { MessageRecord } from "@/wire/records/message";
import { sendInOrder } from "../outbox/queue";

export function encryptForGroup(message: string, sharedKey: string): Promise<string> {
  return cryptoService.encryptMessage({ message, secretKey: sharedKey });
}

/** Tells the server that this member has fetched the message's file. */
export function emitRemoveUserFromPendingDownloads(message: MessageRecord): void {
  socketService.emitSocketEvent(EScoketEvents.REMOVE_USER_FROM_PENDING_DOWNLOADS, {
    messageId: message.created,
    userNumber: requireCurrentUser(),
    sender: message.user,
    chatId: message.conversationId,
  });
}

/** Sends a stored message to its group, after its files if it has any. */
export function processSendingMessage(message: MessageRecord): Promise<void> {
  return sendInOrder({ account: requireCurrentUser(), chatId: message.conversationId }, message);
}
