import { EChatFilterTabs } from "@/core/state/chats";
import { dbService } from "@/db";
import type { ConversationRecord } from "@/wire/records/conversation";

const READERS: Record<string, () => Promise<ConversationRecord[] | null>> = {
  [EChatFilterTabs.Unread]: () => dbService.getAllUnreadConversations(),
  [EChatFilterTabs.Groups]: async () =>
    (await dbService.getConversations()).filter(({ isGroup }) => isGroup),
  [EChatFilterTabs.Favorites]: () => dbService.getFavoriteConversations(),
  [EChatFilterTabs.Requests]: () => dbService.getSpamChats(),
};

/** What a tab of the chat list shows; without a tab, all chats. Rejects when the read fails. */
export async function getChatsForActiveTab(tab?: EChatFilterTabs): Promise<ConversationRecord[]> {
  const read = (tab && READERS[tab]) || (() => dbService.getConversations());
  return (await read()) ?? [];
}
