/**
 * The voice in which notes to a chat are recorded lies in the chat's row. If the other one has that erased, the voice
 * waits for the chat's return, beside the pins: nobody else may take a disguise away.
 */
import { getAccurateTime } from "@/core/time/clock";
import type { SqlStatement } from "@/device";
import { findRow } from "../engine/execute";
import { insertSelecting } from "../engine/statements";

export const WAITING_VOICE = "voice";

/** For chats whose rows are about to go in the same commit. */
export function keepVoices({ sql, params = [] }: SqlStatement): SqlStatement {
  const noting = insertSelecting("erasedMessages", {
    erasedFor: "isChatFor",
    chatId: "chatId",
    messageId: `'${WAITING_VOICE}'`,
    author: "voiceFilter",
    erasedAt: "?",
  });
  return {
    sql: `${noting} FROM conversations WHERE ${sql} AND voiceFilter <> '' ON CONFLICT DO NOTHING`,
    params: [getAccurateTime(), ...params],
  };
}

/** An erasure of the account's own takes what has waited since before it. */
export function forgetVoice(
  chatId: string,
  account: string,
  upTo = Number.MAX_SAFE_INTEGER,
): SqlStatement {
  return {
    sql: `DELETE FROM erasedMessages
          WHERE erasedFor = ? AND chatId = ? AND messageId = ? AND erasedAt <= ?`,
    params: [account, chatId, WAITING_VOICE, upTo],
  };
}

/** Has the voice wait if the chat isn't here: another device may have chosen it ahead of the first message. */
export function leaveVoice(chatId: string, voice: string, account: string): SqlStatement[] {
  const noting = insertSelecting("erasedMessages", {
    erasedFor: "?",
    chatId: "?",
    messageId: "?",
    author: "?",
    erasedAt: "?",
  });
  return [
    forgetVoice(chatId, account),
    {
      sql: `${noting} WHERE NOT EXISTS
            (SELECT 1 FROM conversations WHERE isChatFor = ? AND chatId = ?)`,
      params: [account, chatId, WAITING_VOICE, voice, getAccurateTime(), account, chatId],
    },
  ];
}

/** For a chat that has just been stored. */
export function recallVoice(chatId: string, account: string): SqlStatement {
  return {
    sql: `UPDATE conversations SET voiceFilter = author FROM erasedMessages note
          WHERE isChatFor = ? AND conversations.chatId = ?
            AND erasedFor = isChatFor AND note.chatId = conversations.chatId AND messageId = ?
          RETURNING voiceFilter`,
    params: [account, chatId, WAITING_VOICE],
  };
}

export async function readWaitingVoice(chatId: string, account: string) {
  const note = { erasedFor: account, chatId, messageId: WAITING_VOICE };
  return (await findRow("erasedMessages", note))?.author;
}
