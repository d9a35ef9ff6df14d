/** Changes rows of chats, and keeps the cache in step with them. */
import type { SqlStatement } from "@/device";
import {
  type ConversationInput,
  type ConversationRecord,
  conversationChanges,
} from "@/wire/records/conversation";
import { write } from "../engine/execute";
import { pickColumns, updateStatement } from "../engine/statements";
import { type Column, hasColumn } from "../schema/catalogue";
import { type ConversationMemory, conversationMemory, remember } from "./cache";
import { setChatDetailsInPrefrences } from "./entries";

export type ChatColumn = Column<"conversations">;

export function columnsIn(changes: Partial<ConversationRecord>): ChatColumn[] {
  return Object.keys(changes).filter((name) => hasColumn("conversations", name));
}

/**
 * Brings the cache and the details entry in step with a row that was just written. A cached record
 * takes only the `written` columns, so that what its holders have yet to save stays on it.
 */
export function absorbRow(
  memory: ConversationMemory,
  row: ConversationInput,
  written: readonly ChatColumn[],
): ConversationRecord {
  const chat = Object.assign(remember(memory, row), conversationChanges(pickColumns(row, written)));
  setChatDetailsInPrefrences(chat, String(row.isChatFor));
  return chat;
}

/** Runs an UPDATE of one chat and gives the chat as it is then, or null when it has no row. */
export async function runChatUpdate(
  account: string,
  { sql, params }: SqlStatement,
  written: readonly ChatColumn[],
): Promise<ConversationRecord | null> {
  const memory = conversationMemory(account);
  const [row] = (await write(`${sql} RETURNING *`, params)).rows;
  return row ? absorbRow(memory, row, written) : null;
}

/** Writes the given fields and no others, so that two changes of one chat never undo each other. */
export function changeConversation(
  chatId: string,
  fields: ConversationInput,
  account: string,
): Promise<ConversationRecord | null> {
  const changes = conversationChanges(fields);
  const statement = updateStatement("conversations", changes, { isChatFor: account, chatId });
  return runChatUpdate(account, statement, columnsIn(changes));
}
