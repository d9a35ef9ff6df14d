import { onChatChange } from "@/core/chats/chatChanges";
import { dbService } from "@/db";
import type { MessageKey, MessageRecord } from "@/wire/records/message";

/** Null once the message was erased, has run out, or was a view-once message that has been opened. */
export async function readLiving(key: MessageKey, account: string): Promise<MessageRecord | null> {
  const row = await dbService.getMessagebyCreated(key, account);
  if (!row?.content || row.isDeleted || row.isBubbleTimerFinished) return null;
  return row.metaData.viewOnceViewed && !row.isMine ? null : row;
}

/**
 * Hears of an erasure of any kind: of the message alone or with its chat, here or on another
 * device. The result ends that.
 */
export function onErased(key: MessageKey, account: string, listener: () => void): () => void {
  const look = async () => (await readLiving(key, account)) ?? listener();
  return onChatChange(key.conversationId, look, { parts: ["messages"] });
}
