/** The lists that are read from the database each time. */
import { tolerate } from "@/core/debugLog";
import { createChatID } from "@/wire/chatId";
import type { ConversationRecord } from "@/wire/records/conversation";
import { currentAccount } from "../engine/account";
import { readCount, readRows } from "../engine/execute";
import { inChatListOrder } from "./order";
import { selectConversations } from "./read";
import { HAS_UNDELIVERED, HAS_UNREAD } from "./unread";

/** A chat under the name by which a picker offers it; a group has no number. */
export interface NamedConversation extends ConversationRecord {
  userNumber: string;
  userName: string;
}

const LATEST_FIRST = "ORDER BY updated DESC";

/**
 * An empty list becomes null, so callers have to check before they iterate.
 */
function orNull<Item>(list: Item[]): Item[] | null {
  return list.length > 0 ? list : null;
}

function underGroupName(group: ConversationRecord): NamedConversation {
  return { ...group, userNumber: "", userName: group.groupName };
}

/**
 * Message requests are included, and the order is that of the row ids, not of the chat list.
 */
export function getAllConversations(account = currentAccount()): Promise<ConversationRecord[]> {
  return selectConversations("isChatFor = ? ORDER BY id", [account]);
}

export function getSpamChats(account = currentAccount()): Promise<ConversationRecord[]> {
  return selectConversations(`isChatFor = ? AND isSpam = 1 ${LATEST_FIRST}`, [account]);
}

/**
 * Null also if the chat exists but isn't a message request.
 */
export async function getSpamChatWithId(chatId: string): Promise<ConversationRecord | null> {
  const condition = "isChatFor = ? AND chatId = ? AND isSpam = 1";
  return (await selectConversations(condition, [currentAccount(), chatId]))[0] ?? null;
}

export function getAllGroups(): Promise<ConversationRecord[]> {
  return selectConversations(`isChatFor = ? AND isGroup = 1 ${LATEST_FIRST}`, [currentAccount()]);
}

export async function getOnlyGroupChats(): Promise<NamedConversation[]> {
  return (await getAllGroups()).map(underGroupName);
}

/** The chats that have a friend among their members. */
export async function getChatsAndGroups(): Promise<NamedConversation[]> {
  const account = currentAccount();
  // Neither read needs the other, so they run together. The chat of the account with itself is
  // left out here, as is the account's own entry among the friends.
  const [chats, friends] = await Promise.all([
    selectConversations(`isChatFor = ? AND chatId != ? ${LATEST_FIRST}`, [
      account,
      createChatID(account, account),
    ]),
    readRows<{ userNumber: string; userName: string | null }>(
      "SELECT userNumber, userName FROM friends WHERE friendOf = ? AND userNumber != friendOf",
      [account],
    ),
  ]);
  const names = new Map(friends.map((friend) => [friend.userNumber, friend.userName]));
  return chats.flatMap((chat) => {
    // The first member who is a friend gives the name: with members A, B, C and friends B and C,
    // it is B. `has` is used because a friend's name may be null, and such a friend still counts.
    const userNumber = chat.chatContainIDs.find((member) => names.has(member));
    // An empty array makes `flatMap` drop the chat.
    if (!userNumber) return [];
    return chat.isGroup
      ? underGroupName(chat)
      : { ...chat, userNumber, userName: names.get(userNumber) ?? "" };
  });
}

/** Chats with something unread, or with a message that wasn't delivered. */
export async function getAllUnreadConversations(): Promise<ConversationRecord[] | null> {
  // Both fragments refer to the chat as `c`, the alias that `selectConversations` gives the table,
  // so they work only in a query that has it.
  const condition = `isChatFor = ? AND isSpam = 0 AND (${HAS_UNREAD} OR ${HAS_UNDELIVERED})`;
  // Sorted here rather than in SQL, so that pinned chats come first by the same rule as in the
  // chat list.
  return orNull((await selectConversations(condition, [currentAccount()])).sort(inChatListOrder));
}

/**
 * The ids travel as one JSON parameter, however many there are. An empty list excludes nothing, so
 * every chat with the given `isSpam` comes back.
 */
export async function chatsMissingFrom(chatIds: readonly string[], isSpam: boolean) {
  const missing = selectConversations(
    "isChatFor = ? AND isSpam = ? AND chatId NOT IN (SELECT value FROM json_each(?))",
    [currentAccount(), isSpam, JSON.stringify(chatIds)],
  );
  // A failed read falls back to an empty list and so ends as null too: the caller can't tell it
  // from nothing missing.
  return orNull(await tolerate("Looking for unlisted chats", missing, []));
}

/** The message requests that `chatIds` doesn't name. */
export function getDeleteSpamChatIds(
  chatIds: readonly string[],
): Promise<ConversationRecord[] | null> {
  return chatsMissingFrom(chatIds, true);
}

export async function getPinnedChats(): Promise<{ chatId: string }[] | null> {
  // The comparison also leaves out rows whose `chatPinTime` is NULL, since in SQL that is never
  // unequal to anything.
  const sql = `SELECT chatId FROM conversations
    WHERE isChatFor = ? AND chatPinTime != '' ORDER BY chatPinTime DESC`;
  return orNull(await readRows<{ chatId: string }>(sql, [currentAccount()]));
}

export function getAllChatIdsForUser(account: string): Promise<{ chatId: string }[]> {
  return readRows("SELECT chatId FROM conversations WHERE isChatFor = ?", [account]);
}

export function getTotalConversations(account: string): Promise<number> {
  return readCount("SELECT count(*) FROM conversations WHERE isChatFor = ?", [account]);
}

/**
 * This counts rows, whereas the unread counts take distinct times, so the two don't compare
 * directly.
 */
export function getTotalMessages(account: string): Promise<number> {
  return readCount("SELECT count(*) FROM messages WHERE isMessageFor = ?", [account]);
}
