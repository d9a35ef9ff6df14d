import { onChatChange } from "@/core/chatChanges";
import { dbService } from "@/db";
import type { MessageKey, MessageRecord } from "@/wire/records/message";

/** Null once it was erased or has run out. */
export async function readLiving(key: MessageKey, account: string): Promise<MessageRecord | null> {
  const row = await dbService.getMessagebyCreated(key, account);
  return row?.content && !row.isDeleted && !row.isBubbleTimerFinished ? row : null;
}

/** Whichever way it goes: alone or with its chat, here or on another device. The result ends it. */
export function onErased(key: MessageKey, account: string, listener: () => void): () => void {
  const look = async () => (await readLiving(key, account)) ?? listener();
  return onChatChange(key.conversationId, look, { parts: ["messages"] });
}
