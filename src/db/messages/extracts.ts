import { currentAccount } from "../engine/account";
import { readCount, readRows } from "../engine/execute";
import { columnsOf, type Row } from "../schema/catalogue";
import { messagesBy } from "./rows";

// What a newly linked device is sent. Rows travel as they are stored, so nothing here is decoded.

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

const MESSAGE_AS_JSON = `json_object(${columnsOf("messages").map((name) => `'${name}', ${name}`)})`;

/**
 * As many of a chat's newest messages as fit into `space` bytes, oldest first, as the inside of a JSON
 * list in UTF-8. The engine writes it: a page that makes it of the rows needs many times the memory.
 */
export async function getNewestMessagesAsJson(
  chatId: string,
  { most, space }: { most: number; space: number },
  account = currentAccount(),
): Promise<Uint8Array<ArrayBuffer>> {
  // Each message takes a comma with it.
  const [row] = await readRows<{ json: Uint8Array<ArrayBuffer> | null }>(
    `SELECT CAST(group_concat(json, ',' ORDER BY created) AS BLOB) AS json FROM (
       SELECT json, created,
         sum(octet_length(json) + 1) OVER (ORDER BY created DESC ROWS UNBOUNDED PRECEDING) AS size
       FROM (SELECT created, ${MESSAGE_AS_JSON} AS json FROM ${messagesBy("byKey")}
         WHERE isMessageFor = ? AND conversationId = ? ORDER BY created DESC LIMIT ?))
     WHERE size <= ?`,
    [account, chatId, most, space],
  );
  return row?.json ?? new Uint8Array();
}
