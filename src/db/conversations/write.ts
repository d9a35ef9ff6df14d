import { tolerate } from "@/core/debugLog";
import type { SqlStatement } from "@/device";
import {
  type ConversationInput,
  type ConversationRecord,
  conversationChanges,
  toConversation,
} from "@/wire/records/conversation";
import { currentAccount, requireAccount } from "../engine/account";
import { findRow, updateRows, writeAll } from "../engine/execute";
import { insertStatement, updateStatement, without } from "../engine/statements";
import { getFriendInPreferences } from "../profiles/preferenceCopy";
import { cachedConversation, conversationMemory, forgetConversation, remember } from "./cache";
import { type ChatColumn, columnsIn, runChatUpdate } from "./change";
import { applyPendingChatLocks } from "./chatLocks";
import { getChatDetailsInPrefrences, setChatDetailsInPrefrences } from "./entries";
import { recallPin } from "./pins";
import { forgetRecalled, recallProtections } from "./protections";
import { getConversationsbyId } from "./read";

/** A chat starts without these, whatever the record that announces it says. */
const NOT_INSERTED: readonly ChatColumn[] = [
  "id",
  "isPinned",
  "font",
  "voiceFilter",
  "isSavingForbidden",
  "background",
  "chatColors",
  "chatColorsDark",
  "chatColorsLight",
  "draft",
  "ssUnblockRequestFor",
];

/** Fixed at the insert or set by operations of their own: a record handed back can't undo them. */
const NOT_UPDATED: readonly ChatColumn[] = [
  "id",
  "chatId",
  "isChatFor",
  "privateKey",
  "deletedUsers",
  "blockUponSsFor",
  "ssUnblockRequestFor",
  "isPinned",
  "font",
  "voiceFilter",
  "isSavingForbidden",
  "draft",
];

function isWithFavouriteFriend(chat: ConversationRecord, account: string): boolean {
  const partner = chat.isGroup ? undefined : chat.chatContainIDs.find((id) => id !== account);
  return Boolean(partner && getFriendInPreferences(partner, account)?.isFavorite);
}

/** False when the chat is stored already, or `unless` holds. */
async function insertConversation(
  record: ConversationInput,
  account: string,
  unless?: SqlStatement,
): Promise<boolean> {
  const chat = toConversation(record);
  if (!chat.chatId) throw new Error("A conversation can't be stored without a chat id");
  const memory = conversationMemory(account);
  if (memory.conversationCache.has(chat.chatId)) return false;

  const values = {
    ...without(chat, NOT_INSERTED),
    isChatFor: account,
    updatedCount: 0,
    offlineLocked: chat.offlineLockedBy !== "",
    isFavorite: chat.isFavorite || isWithFavouriteFriend(chat, account),
  };
  const { sql, params } = insertStatement("conversations", values, {
    onConflict: "ignore",
    unless,
  });
  const [inserted, pinned, protectedAs] = await writeAll([
    { sql: `${sql} RETURNING *`, params },
    recallPin(chat.chatId, account),
    recallProtections(chat.chatId, account),
    forgetRecalled(chat.chatId, account),
  ]);
  if (!inserted?.rows[0]) return false;

  const row = { ...inserted.rows[0], ...pinned?.rows[0], ...protectedAs?.rows[0] };
  setChatDetailsInPrefrences(chat.isSpam ? row : remember(memory, row), account);
  await tolerate("Locking a new chat", applyPendingChatLocks(chat.chatId, account));
  return true;
}

/**
 * Stores a chat that isn't stored yet. A stored one stays as it is: an insert never merges. `unless` is part of the insert, so
 * that no erasure can come between the question and the write.
 */
export async function addConversation(
  record: ConversationInput,
  fromSpamList = false,
  account = requireAccount(),
  unless?: SqlStatement,
): Promise<void> {
  const chatId = String(record.chatId);
  if (await insertConversation(record, account, unless)) return;

  const stored = await getConversationsbyId(chatId, account);
  if (!stored) return;
  const needsEntry = fromSpamList ? stored.isSpam : !getChatDetailsInPrefrences(chatId, account);
  if (needsEntry) setChatDetailsInPrefrences(stored, account);
}

/** False when the chat has no row. */
async function mergeIntoStored(
  chatId: string,
  changes: Partial<ConversationRecord>,
  account: string,
): Promise<boolean> {
  if (Object.keys(changes).length === 0) {
    return (await getConversationsbyId(chatId, account)) !== null;
  }
  const where = { isChatFor: account, chatId };
  const statement = updateStatement("conversations", changes, where);
  // Shown at once, so that a second change which starts meanwhile builds on this one.
  const cached = cachedConversation(chatId, account);
  if (cached) Object.assign(cached, changes);
  try {
    return (await runChatUpdate(account, statement, cached ? [] : columnsIn(changes))) !== null;
  } catch (error) {
    const row = cached && (await tolerate("Reading a chat again", findRow("conversations", where)));
    if (cached && row) Object.assign(cached, toConversation(row));
    throw error;
  }
}

/**
 * Writes the fields that `record` gives. A chat that isn't stored is inserted from it if it names the
 * chat; mere fields leave alone what has just been erased.
 */
export async function updateConversationsbyId(
  chatId: string,
  record: ConversationInput,
  account = requireAccount(),
): Promise<void> {
  if (!chatId) throw new Error("A conversation can't be changed without a chat id");
  const changes = without(conversationChanges(record), NOT_UPDATED);
  if (await mergeIntoStored(chatId, changes, account)) return;

  forgetConversation(chatId, account);
  if (!record.chatId) return;
  if (await insertConversation(record, account)) return;
  // Somebody else's insert came between the two statements.
  await mergeIntoStored(chatId, changes, account);
}

/** Moves a chat in the list. It runs for every message, so it leaves the details entry alone. */
export async function updateConversationUpdated(
  chatId: string,
  time: string | number,
  account = currentAccount(),
): Promise<void> {
  const { conversationCache } = conversationMemory(account);
  const changes = conversationChanges({ updated: time });
  await updateRows("conversations", changes, { isChatFor: account, chatId });
  const cached = conversationCache.get(chatId);
  if (cached) Object.assign(cached, changes);
}
