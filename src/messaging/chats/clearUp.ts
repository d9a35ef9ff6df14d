import { inBackground } from "@/core/debugLog";
import { dbService } from "@/db";
import type { MessageRecord } from "@/wire/records/message";
import { deleteFilesForMessages } from "../files/localFiles";

interface Chat {
  chatId: string;
  account: string;
}

/**
 * Has the chat's preview and count follow deleted messages. Their files go in the background: many
 * photos take a while to overwrite.
 */
export async function clearUpAfter(
  deleted: readonly MessageRecord[],
  { chatId, account }: Chat,
): Promise<void> {
  if (deleted.length === 0) return;
  inBackground("Deleting erased files", deleteFilesForMessages(deleted));
  await dbService.setLastMessageOnMessageDelete(chatId, account);
  await dbService.getConversationsCountbyId(chatId, account);
}
