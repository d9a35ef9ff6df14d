/** Removes content from chats, and lists their pictures and videos. */
import { currentUserNumber } from "@/core/account";
import { isImageOrVideo } from "@/core/helpers/content";
import { dbService } from "@/db";
import { createChatID, isOneToOne } from "@/wire/chatId";
import type { MessageRecord } from "@/wire/records/message";

export async function clearCallHistoryInChat(chatId: string): Promise<void> {
  const account = currentUserNumber();
  await dbService.clearCallHistoryWithConversationId(chatId);
  await dbService.setLastMessageOnMessageDelete(chatId, account);
}

export async function clearClutterMessagesFromDB(chatId: string): Promise<void> {
  const account = currentUserNumber();
  await dbService.clearClutterMessagesWithConversationId(chatId);
  await dbService.setLastMessageOnMessageDelete(chatId, account);
}

/** The keys of a group must not outlive it. */
export async function deleteGroupIfDeletedLocally({ chatId }: { chatId: string }): Promise<void> {
  const account = currentUserNumber();
  if (isOneToOne(chatId) || (await dbService.getConversationsbyId(chatId))) return;
  await dbService.removeGroupKeys(chatId, account);
}

/** The pictures and videos of a group, or else of the chat with `userNumber`, oldest first. */
export async function loadAllImages(
  userNumber: string,
  groupId: string | null = null,
): Promise<MessageRecord[]> {
  const media = await dbService.getMediaMsgs(
    groupId ?? createChatID(currentUserNumber(), userNumber),
  );
  return media
    .filter(({ type }) => isImageOrVideo(type))
    .sort((one, other) => Number(one.time) - Number(other.time));
}

/** Forgets the chat list's previews of an account that is being removed. */
export async function deletePrefereneLastMessages(userNumber = ""): Promise<void> {
  const account = userNumber || currentUserNumber();
  for (const { chatId } of await dbService.getAllChatIdsForUser(account)) {
    dbService.removeLastMessageForChatInPreferences(chatId, account);
  }
}
