/** Repairs numbers that passed through floating point. They end in ".0", and no lookup finds what they name. */
import { tolerate } from "@/core/debugLog";
import type { SqlStatement } from "@/device";
import { currentAccount } from "../engine/account";
import { readRows, writeAll } from "../engine/execute";
import { clearConversationState } from "./cache";

const cleaned = (column: string) => `replace(${column}, '.0', '')`;
const clean = (column: string) => `${column} = ${cleaned(column)}`;

const REPAIRS = [
  `DELETE FROM conversations WHERE isChatFor = ?1 AND id NOT IN
     (SELECT max(id) FROM conversations WHERE isChatFor = ?1 GROUP BY ${cleaned("chatId")})`,
  `UPDATE conversations
   SET ${["chatId", "chatContainIDs", "isDeleted", "isFriends", "users"].map(clean).join(", ")}
   WHERE isChatFor = ?1 AND instr(chatId, '.0')`,
  `DELETE FROM friends WHERE friendOf = ?1 AND userNumber LIKE '%.0'
     AND ${cleaned("userNumber")} IN (SELECT userNumber FROM friends WHERE friendOf = ?1)`,
  `UPDATE OR IGNORE friends SET ${clean("userNumber")}
   WHERE friendOf = ?1 AND instr(userNumber, '.0')`,
];

/** Hops from chat to chat along the index: this runs at every start and mustn't read each message. */
const DOTTED_MESSAGE_CHATS = `
  WITH RECURSIVE chats(chatId) AS (
    SELECT ''
    UNION ALL
    SELECT (SELECT min(conversationId) FROM messages
            WHERE isMessageFor = ? AND conversationId > chatId)
    FROM chats WHERE chatId IS NOT NULL)
  SELECT chatId FROM chats WHERE instr(chatId, '.0')`;

function moveMessages(chatId: string, account: string): SqlStatement[] {
  const inChat = "WHERE isMessageFor = ? AND conversationId = ?";
  const params = [account, chatId];
  return [
    { sql: `UPDATE OR IGNORE messages SET ${clean("conversationId")} ${inChat}`, params },
    // What could not move is in the clean chat already.
    { sql: `DELETE FROM messages ${inChat}`, params },
  ];
}

async function repair(account: string): Promise<void> {
  const dotted = await readRows<{ chatId: string }>(DOTTED_MESSAGE_CHATS, [account]);
  const results = await writeAll([
    ...REPAIRS.map((sql) => ({ sql, params: [account] })),
    ...dotted.flatMap(({ chatId }) => moveMessages(chatId, account)),
  ]);
  if (results.some((result) => result.rowsAffected > 0)) clearConversationState(account);
}

/** Takes ".0" out of the account's chat ids and friends' numbers. Of twins the newer chat stays. */
export async function getAllConversationsWithDotZero(): Promise<null> {
  await tolerate("Repairing the numbers", repair(currentAccount()));
  return null;
}
