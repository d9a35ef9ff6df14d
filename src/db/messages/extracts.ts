import { currentAccount } from "../engine/account";
import { readCount, readRows } from "../engine/execute";
import type { Row } from "../schema/catalogue";
import { groupByChat } from "./groupByChat";
import { messagesBy } from "./rows";

// What a newly linked device is sent. Rows travel as they are stored, so nothing here is decoded.

const MESSAGES_PER_CHAT = 500;

export function getTotalConversationsCountForSync(): Promise<number> {
  return readCount("SELECT count(*) FROM conversations WHERE isChatFor = ?", [currentAccount()]);
}

export function getConversationsAndMessagesCount(): Promise<
  (Row<"conversations"> & { messageCount: number })[]
> {
  return readRows(
    `SELECT *, (SELECT count(*) FROM messages WHERE isMessageFor = isChatFor AND conversationId = chatId)
       AS messageCount
     FROM conversations WHERE isChatFor = ? ORDER BY nullif(chatPinTime, '') DESC, updated DESC`,
    [currentAccount()],
  );
}

/**
 * The newest 500 messages of every chat by chat id, oldest first, or as many as `most` says. With
 * `chatIds` only of those.
 */
export async function getLast50Messages(
  most = MESSAGES_PER_CHAT,
  chatIds?: readonly (string | null)[],
): Promise<Record<string, Row<"messages">[]>> {
  const rows = await readRows<Row<"messages">>(
    `SELECT message.* FROM conversations CROSS JOIN messages AS message
     WHERE isChatFor = ?1 AND (?3 IS NULL OR chatId IN (SELECT value FROM json_each(?3)))
       AND message.id IN (
         SELECT id FROM ${messagesBy("byKey")}
         WHERE isMessageFor = isChatFor AND conversationId = chatId ORDER BY created DESC LIMIT ?2)
     ORDER BY message.created`,
    [currentAccount(), most, chatIds ? JSON.stringify(chatIds) : null],
  );
  return groupByChat(rows, (row) => row.conversationId ?? "");
}
