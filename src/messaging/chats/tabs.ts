import { EChatFilterTabs } from "@/core/state/chats";
// Single files, since the list is drawn ahead of the rest of the database.
import { getConversations, getFavoriteConversations } from "@/db/conversations/chatList";
import { getAllUnreadConversations, getSpamChats } from "@/db/conversations/lists";
import type { ConversationRecord } from "@/wire/records/conversation";

const READERS: Record<string, () => Promise<ConversationRecord[] | null>> = {
  [EChatFilterTabs.Unread]: getAllUnreadConversations,
  [EChatFilterTabs.Groups]: async () => (await getConversations()).filter(({ isGroup }) => isGroup),
  [EChatFilterTabs.Favorites]: () => getFavoriteConversations(),
  [EChatFilterTabs.Requests]: getSpamChats,
};

/** What a tab of the chat list shows; without a tab, all chats. Rejects when the read fails. */
export async function getChatsForActiveTab(tab?: EChatFilterTabs): Promise<ConversationRecord[]> {
  const read = (tab && READERS[tab]) || (() => getConversations());
  return (await read()) ?? [];
}
