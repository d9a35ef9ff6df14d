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

const IN_CHAT = "FROM messages WHERE isMessageFor = ?1 AND conversationId = ?2";
const UNREAD_MESSAGES = `SELECT count(DISTINCT time) ${IN_CHAT} AND renderTime = 0`;

export function countUnreadMessages(chatId: string, account: string): Promise<number> {
  return readCount(UNREAD_MESSAGES, [account, chatId]);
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

function showDot(chatId: string, dotBadge: boolean, account: string): void {
  const last = getLastMessageForChatInPreferences(chatId, account);
  if (last && last.dotBadge !== dotBadge) {
    setLastMessageForChatInPreferences(chatId, { ...last, dotBadge }, account);
  }
}

interface ChatNews {
  unread: number;
  /** Something happened that doesn't count as unread: a reaction, or an own message that failed. */
  hasDot: boolean;
}

/** What a person hasn't seen of a chat. */
async function readNews(chatId: string, account: string): Promise<ChatNews> {
  const [row] = await readRows<{ unread: number; hasDot: number }>(
    `SELECT (${UNREAD_MESSAGES}) AS unread,
       EXISTS (SELECT 1 ${IN_CHAT} AND dotBadge = 1) AS hasDot`,
    [account, chatId],
  );
  return { unread: row?.unread ?? 0, hasDot: row?.hasDot === 1 };
}

export async function hasNews(chatId: string, account = currentAccount()): Promise<boolean> {
  const { unread, hasDot } = await readNews(chatId, account);
  return unread > 0 || hasDot;
}

/** For the chat's row in the list. It is kept, so that the next start can draw it at once. */
export async function getNews(chatId: string, account = currentAccount()): Promise<ChatNews> {
  const news = await readNews(chatId, account);
  setChatCountInPreferences(chatId, news.unread, account);
  showDot(chatId, news.hasDot, account);
  return news;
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
  showDot(chatId, false, account);
}
