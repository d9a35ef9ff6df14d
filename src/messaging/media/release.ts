import { socketService } from "@/transport";
import { isOneToOne } from "@/wire/chatId";
import type { MessageRecord } from "@/wire/records/message";
import { emitRemoveUserFromPendingDownloads } from "../send/toGroups";

/** Tells the server that it needn't keep the file for this device. Call it with the commit that is the reason. */
export function releaseOnServer({ created, conversationId, user }: MessageRecord): void {
  const reference = { messageId: created, conversationId, sender: user };
  socketService.emitSocketEvent("removeFileReference", reference);
}

/**
 * Like `releaseOnServer`, for a file that is never to be fetched. In a group, the author waits to
 * hear that nothing is left to fetch.
 */
export function forgoFile(message: MessageRecord): void {
  if (isOneToOne(message.conversationId)) releaseOnServer(message);
  else emitRemoveUserFromPendingDownloads(message);
}
