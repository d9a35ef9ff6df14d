/** Rows that share a `time` are one message, so messages are counted by distinct times. */
import { tolerate } from "@/core/debugLog";
import { appStore, updateSpamCount, updateUnreadChatCount } from "@/core/store";
import { currentAccount } from "../engine/account";
import { readCount, readRows, writeAll } from "../engine/execute";
import { placeholders } from "../engine/statements";
import { conversationMemory } from "./cache";
import {
  getLastMessageForChatInPreferences,
  removeChatCountInPreferences,
  setChatCountInPreferences,
  setLastMessageForChatInPreferences,
} from "./entries";

function hasMessage(condition: string): string {
  return `EXISTS (SELECT 1 FROM messages m
    WHERE m.isMessageFor = c.isChatFor AND m.conversationId = c.chatId AND ${condition})`;
}

export const HAS_UNREAD = hasMessage("m.renderTime = 0");
export const HAS_UNDELIVERED = hasMessage("m.dotBadge = 1 AND m.isMessageDelivered = 0");

function countUnreadMessages(chatId: string, account: string): Promise<number> {
  return readCount(
    `SELECT count(DISTINCT time) FROM messages
     WHERE isMessageFor = ? AND conversationId = ? AND renderTime = 0`,
    [account, chatId],
  );
}

function countUnreadChats(isSpam: boolean, account: string): Promise<number> {
  return readCount(
    `SELECT count(*) FROM conversations c WHERE isChatFor = ? AND isSpam = ? AND ${HAS_UNREAD}`,
    [account, isSpam],
  );
}

/** Counts a chat's unread messages and keeps the count for its row in the list. */
export async function getConversationsCountbyId(
  chatId: string,
  account = currentAccount(),
): Promise<number> {
  const count = await countUnreadMessages(chatId, account);
  setChatCountInPreferences(chatId, count, account);
  return count;
}

export function getUnreadConversationCountById(chatId: string): Promise<number> {
  return tolerate("Counting the unread", countUnreadMessages(chatId, currentAccount()), 0);
}

/** How many listed chats have something unread. Callers that overlap share one count. */
export function getTotalConversationsCount(account = currentAccount()): Promise<number> {
  const memory = conversationMemory(account);
  memory.unreadChatCountLoad ??= tolerate(
    "Counting the unread chats",
    countUnreadChats(false, account),
    0,
  ).finally(() => {
    memory.unreadChatCountLoad = undefined;
  });
  return memory.unreadChatCountLoad;
}

/** How many message requests have something unread; their badge follows. */
export async function getSpamConversationsCount(account = currentAccount()): Promise<number> {
  const count = await countUnreadChats(true, account);
  if (account === currentAccount()) appStore.dispatch(updateSpamCount(count));
  return count;
}

export async function refreshUnreadBadge(account = currentAccount()): Promise<void> {
  const count = await getTotalConversationsCount(account);
  if (account === currentAccount()) appStore.dispatch(updateUnreadChatCount(count));
}

export interface AccountUnread {
  userNumber: string;
  unreadCount: number;
}

/** One entry for each of the accounts that has unread messages. */
export async function getAllConversationsNumber(
  accounts: readonly string[],
): Promise<AccountUnread[] | null> {
  const counts = await readRows<AccountUnread>(
    `SELECT isMessageFor AS userNumber, count(DISTINCT time) AS unreadCount FROM messages
     WHERE isMessageFor IN (${placeholders(accounts)}) AND renderTime = 0 GROUP BY isMessageFor`,
    accounts,
  );
  return counts.length > 0 ? counts : null;
}

/** Marks a chat read and takes its warning dot away. */
export async function updateConversationCountToZero(
  chatId: string,
  account = currentAccount(),
): Promise<void> {
  // Marks by two statements, since each has a small index of its own and an OR would read the whole chat.
  await writeAll(
    ["renderTime = 0", "dotBadge = 1"].map((condition) => ({
      sql: `UPDATE messages SET renderTime = 1, dotBadge = 0
            WHERE isMessageFor = ? AND conversationId = ? AND ${condition}`,
      params: [account, chatId],
    })),
  );
  removeChatCountInPreferences(chatId, account);
  const last = getLastMessageForChatInPreferences(chatId, account);
  if (last?.dotBadge) {
    setLastMessageForChatInPreferences(chatId, { ...last, dotBadge: false }, account);
  }
}
