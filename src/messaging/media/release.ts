import { socketService } from "@/transport";
import { isOneToOne } from "@/wire/chatId";
import type { MessageRecord } from "@/wire/records/message";
import { emitRemoveUserFromPendingDownloads } from "../send/toGroups";

/** The server needn't keep the file for this device. To be called with the commit that says why. */
export function releaseOnServer({ created, conversationId, user }: MessageRecord): void {
  const reference = { messageId: created, conversationId, sender: user };
  socketService.emitSocketEvent("removeFileReference", reference);
}

/** The same for one that is never to be fetched. A group's author waits to hear that nothing is left to fetch. */
export function forgoFile(message: MessageRecord): void {
  if (isOneToOne(message.conversationId)) releaseOnServer(message);
  else emitRemoveUserFromPendingDownloads(message);
}
