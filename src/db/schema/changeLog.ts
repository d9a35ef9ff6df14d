/**
 * The engine itself notes which chats a statement has changed, so no write can forget to. The notes
 * are part of the write's commit, one for each chat however many rows, and live in memory only.
 */
import type { ChatChange, ChatPart } from "@/core/chats/chatChanges";
import type { DatabaseConnection, SqlStatement } from "@/device";
import { createChatID } from "@/wire/chatId";
import { type Column, columnsOf, type TableName, tableOf } from "./catalogue";

interface Watch<Name extends TableName> {
  part: ChatPart;
  /** The column that names the chat, or for a partner the person. */
  subject: Column<Name>;
  /**
   * Columns that no screen shows, or that drawing itself writes: if those were announced, they
   * would be written again.
   */
  except?: readonly Column<Name>[];
}

function triggersOn<Name extends TableName>(
  table: Name,
  { part, subject, except = [] }: Watch<Name>,
): SqlStatement[] {
  const note = (row: "old" | "new") => `INSERT INTO changeLog
    VALUES (${row}.${tableOf(table).owner}, ${row}.${subject}, '${part}') ON CONFLICT DO NOTHING;`;
  const differs = columnsOf(table)
    .filter((column) => !except.includes(column))
    .map((column) => `old.${column} IS NOT new.${column}`)
    .join(" OR ");
  const bodies = {
    INSERT: `BEGIN ${note("new")} END`,
    UPDATE: `WHEN ${differs} BEGIN ${note("old")} ${note("new")} END`,
    DELETE: `BEGIN ${note("old")} END`,
  };
  return Object.entries(bodies).map(([verb, body]) => ({
    sql: `CREATE TEMP TRIGGER ${table}_${verb} AFTER ${verb} ON main.${table} ${body}`,
  }));
}

const onMessages = triggersOn("messages", {
  part: "messages",
  subject: "conversationId",
  except: [
    "messageHeight",
    "messageWidth",
    "messageFont",
    "forceCalculateMessageHeightFlag",
    "isMediaDownloading",
  ],
});

const ON_NEW_MESSAGE = "messages_INSERT";

/**
 * For one commit that stores an account's history: its chats are noted at the end, and not once more
 * for every message.
 */
export function notingChatsOnce(
  account: string,
  statements: readonly SqlStatement[],
): SqlStatement[] {
  return [
    { sql: `DROP TRIGGER temp.${ON_NEW_MESSAGE}` },
    ...statements,
    {
      sql: `INSERT INTO changeLog SELECT isChatFor, chatId, 'messages' FROM main.conversations
            WHERE isChatFor = ? ON CONFLICT DO NOTHING`,
      params: [account],
    },
    ...onMessages.filter(({ sql }) => sql.includes(ON_NEW_MESSAGE)),
  ];
}

export const mayChangeChats = ({ readOnly, changesNoChat }: SqlStatement): boolean =>
  !readOnly && !changesNoChat;

export async function startChangeLog(connection: DatabaseConnection): Promise<void> {
  await connection.transaction([
    {
      sql: "CREATE TEMP TABLE changeLog (account, subject, part, UNIQUE (account, subject, part))",
    },
    ...onMessages,
    ...triggersOn("reactions", { part: "messages", subject: "conversationId" }),
    ...triggersOn("conversations", { part: "details", subject: "chatId" }),
    ...triggersOn("friends", { part: "partner", subject: "userNumber" }),
  ]);
}

/** What was committed since the last call. */
export async function takeChanges(connection: DatabaseConnection): Promise<ChatChange[]> {
  const { rows } = await connection.execute<{ account: string; subject: string; part: ChatPart }>({
    sql: "DELETE FROM changeLog RETURNING *",
  });
  return rows.map(({ account, subject, part }) => ({
    account,
    chatId: part === "partner" ? createChatID(account, subject) : subject,
    part,
  }));
}
