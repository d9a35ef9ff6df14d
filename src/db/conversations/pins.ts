/** The pins of chats. An erasure of the chat removes its pin, but not one that was set since. */
import type { SqlStatement } from "@/device";
import { writeAll } from "../engine/execute";
import { deleteStatement, insertStatement } from "../engine/statements";
import { conversationMemory } from "./cache";
import { absorbRow } from "./change";

/** Pins lie among the notes of what was chosen for a chat. These outlast the chat, which may be on its way back. */
const PINNED = "pinned";

const HAS_NOTE = `erasedMessages.erasedFor = conversations.isChatFor
  AND erasedMessages.chatId = conversations.chatId AND messageId = '${PINNED}'`;
/** A group stays when it is erased, and so does its pin. */
const IS_PAIR = "conversations.isGroup IS NOT 1";
/** Both parameters are SQL expressions. */
export const erasedUpTo = (account: string, chatId: string) =>
  `SELECT ifnull(max(upTo), 0) FROM erasures
   WHERE erasures.erasedFor = ${account} AND erasures.chatId IN (${chatId}, '')`;
const ERASED_UP_TO = `${erasedUpTo("conversations.isChatFor", "conversations.chatId")} AND ${IS_PAIR}`;
const PIN_THAT_HOLDS = `ifnull((SELECT CAST(erasedAt AS TEXT) FROM erasedMessages
  WHERE ${HAS_NOTE} AND erasedAt > (${ERASED_UP_TO})), '')`;

/** An empty time removes the pin. */
export async function setPin(chatId: string, pinTime: string, account: string): Promise<void> {
  const key = { erasedFor: account, chatId, messageId: PINNED, author: account };
  const note = pinTime
    ? insertStatement("erasedMessages", { ...key, erasedAt: pinTime }, { onConflict: "replace" })
    : deleteStatement("erasedMessages", key);
  const memory = conversationMemory(account);
  const [, updated] = await writeAll([
    note,
    {
      sql: `UPDATE conversations SET chatPinTime = ${PIN_THAT_HOLDS}
            WHERE isChatFor = ? AND chatId = ? RETURNING *`,
      params: [account, chatId],
    },
  ]);
  const row = updated?.rows[0];
  if (row) absorbRow(memory, row, ["chatPinTime"]);
}

/** For a chat that has just been stored. */
export function recallPin(chatId: string, account: string): SqlStatement {
  return {
    sql: `UPDATE conversations SET chatPinTime = ${PIN_THAT_HOLDS}
          WHERE isChatFor = ? AND chatId = ? AND ${IS_PAIR} AND ifnull(chatPinTime, '') = ''
          RETURNING chatPinTime`,
    params: [account, chatId],
  };
}

/** For a chat that stays, since somebody has written in it after the erasure. */
export function unpinErased(chatId: string, upTo: number, account: string): SqlStatement {
  return {
    sql: `UPDATE conversations SET chatPinTime = ''
          WHERE isChatFor = ? AND chatId = ? AND CAST(chatPinTime AS INTEGER) BETWEEN 1 AND ?`,
    params: [account, chatId, upTo],
  };
}
