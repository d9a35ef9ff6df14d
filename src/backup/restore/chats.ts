import { dbService } from "@/db";
import { chatIdsOf } from "@/db/conversations/forget";
import { createChatID, partnerInChat } from "@/wire/chatId";
import type { ChatDetails } from "@/wire/records/conversation";

async function refreshChat(chatId: string, account: string): Promise<void> {
  const last = await dbService.getLastMessageOfConversation(chatId, account);
  if (last) dbService.setLastMessageForChatInPreferences(chatId, last, account);
  else dbService.removeLastMessageForChatInPreferences(chatId, account);
  await dbService.getConversationsCountbyId(chatId, account);
  // No answer will ever move the chat with oneself.
  const isNotes = chatId === createChatID(account, account);
  const at = last?.time || last?.created;
  if (isNotes && at) await dbService.updateConversationUpdated(chatId, at, account);
}

/** A chat and the person in it are favourites together, and the backup holds the chat alone. */
async function followFavorite({ chatId, isFavorite }: ChatDetails, account: string): Promise<void> {
  const partner = isFavorite && partnerInChat(chatId, account);
  const friend = partner ? await dbService.getFriendByNumber(partner, account) : null;
  if (!friend?.isInMyContacts || friend.isFavorite) return;
  const change = { userNumber: friend.userNumber, isFavorite };
  await dbService.updateFriend(change, null, { account, refreshSoon: true });
}

/**
 * To be called after rows came or went behind the app's back: renews what the app keeps of each
 * chat beside them.
 */
export async function refreshChats(account: string): Promise<void> {
  await Promise.all((await chatIdsOf(account)).map((chatId) => refreshChat(chatId, account)));
  for (const chat of await dbService.getAllConversations(account)) {
    dbService.setChatDetailsInPrefrences(chat, account);
    await followFavorite(chat, account);
  }
  await dbService.setUserAllConversation(account);
  await dbService.refreshUnreadBadge(account);
}
