import { readRows, writeAll } from "../engine/execute";
import type { Row } from "../schema/catalogue";
import { oneOf } from "./filter";
import { removal } from "./rows";

/** Messages that reached the phone while the app wasn't running, in the server's form. */
export function getUnProcessedMessages(): Promise<Row<"s_messages">[]> {
  return readRows("SELECT * FROM s_messages ORDER BY id");
}

export async function getGroupUnProcessedMessages(): Promise<Row<"s_group_messages">[]> {
  const rows = await readRows<Row<"s_group_messages">>(
    "SELECT * FROM s_group_messages ORDER BY id",
  );
  return rows.map((row) => ({ ...row, chatId: row.conversationId, groupId: row.conversationId }));
}

interface StoredIds {
  messageIds?: readonly number[];
  groupMessageIds?: readonly number[];
}

/** Lets go of the held rows that have been stored; the others are tried again next time. */
export async function deleteServerMessages({
  messageIds = [],
  groupMessageIds = [],
}: StoredIds): Promise<void> {
  await writeAll([
    removal(oneOf("id", groupMessageIds), "s_group_messages"),
    removal(oneOf("id", messageIds), "s_messages"),
  ]);
}
