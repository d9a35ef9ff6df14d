import { globalState } from "@/core/globalState";
import type { ConversationRecord } from "@/wire/records/conversation";
import { currentAccount } from "../engine/account";
import { readRows } from "../engine/execute";
import { CHAT_LIST_ORDER } from "../schema/tables/chats";
import {
  type ConversationMemory,
  clearConversationState,
  conversationMemory,
  remember,
} from "./cache";
import { readLastWords } from "./lastWords";
import { FIRST_CHATS, inChatListOrder } from "./order";

let runningLoads = 0;

function listedChats({ conversationCache }: ConversationMemory): ConversationRecord[] {
  return [...conversationCache.values()].filter((chat) => !chat.isSpam).sort(inChatListOrder);
}

async function loadAll(memory: ConversationMemory, account: string): Promise<void> {
  runningLoads += 1;
  globalState.fetchingCoversations = true;
  try {
    const rows = await readRows("SELECT * FROM conversations WHERE isChatFor = ? AND isSpam = 0", [
      account,
    ]);
    const chats = rows.map((row) => remember(memory, row));
    // An empty list is asked for again: a restore may be about to fill it.
    memory.isComplete = chats.length > 0;
    if (account === currentAccount()) globalState.totalChats = chats;
  } finally {
    memory.conversationListLoad = undefined;
    runningLoads -= 1;
    globalState.fetchingCoversations = runningLoads > 0;
  }
}

const READ_FIRST = `SELECT * FROM conversations WHERE isChatFor = ? AND isSpam = 0
  ORDER BY ${CHAT_LIST_ORDER} LIMIT ${FIRST_CHATS}`;

async function loadFirst(memory: ConversationMemory, account: string): Promise<void> {
  let areThere = false;
  try {
    const rows = await readRows(READ_FIRST, [account]);
    for (const row of rows) remember(memory, row);
    areThere = rows.length > 0;
    await readLastWords(
      account,
      rows.map(({ chatId }) => String(chatId)),
    );
  } finally {
    if (!areThere) memory.firstChatsLoad = undefined;
  }
}

/** The chats at hand, and at least the top of the list, for whoever can't wait for thousands. */
export async function getFirstConversations(
  account = currentAccount(),
): Promise<ConversationRecord[]> {
  const memory = conversationMemory(account);
  if (!memory.isComplete) {
    memory.firstChatsLoad ??= loadFirst(memory, account);
    await memory.firstChatsLoad;
  }
  return listedChats(memory);
}

/** Every chat but the message requests, in the list's order. Only the first call reads rows. */
export async function getConversations(account = currentAccount()): Promise<ConversationRecord[]> {
  const memory = conversationMemory(account);
  if (!memory.isComplete) {
    memory.conversationListLoad ??= loadAll(memory, account);
    await memory.conversationListLoad;
  }
  return listedChats(memory);
}

export async function getFavoriteConversations(): Promise<ConversationRecord[]> {
  return (await getConversations()).filter((chat) => chat.isFavorite);
}

/** Loads the list afresh, with the last words of its top; false when the account has no chats. */
export async function setUserAllConversation(account: string): Promise<boolean> {
  clearConversationState(account);
  const [chats] = await Promise.all([getConversations(account), getFirstConversations(account)]);
  return chats.length > 0;
}
