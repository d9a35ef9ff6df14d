/**
 * How somebody protects himself in a chat: by the voice in which his notes to it are recorded, and by whether the others
 * may save what he sends. Both lie in the chat's row. If the other one has that erased, they wait for the chat's return,
 * beside the pins: nobody else may take them away.
 */
import { prefs } from "@/core/prefs";
import { storedPrefs } from "@/core/prefs/owners";
import { getAccurateTime } from "@/core/time/clock";
import { device, type SqlStatement } from "@/device";
import { NO_VOICE_FILTER } from "@/device/voices/names";
import { isOneToOne } from "@/wire/chatId";
import { isOn } from "@/wire/json";
import type { ConversationRecord } from "@/wire/records/conversation";
import { createAccountMemory } from "../engine/account";
import { findRow, readRows, write, writeAll } from "../engine/execute";
import { insertSelecting } from "../engine/statements";
import type { Row } from "../schema/catalogue";
import { CHOICE, IS_WAITING, WAITING } from "../schema/tables/messageIndexes";
import { changeConversation } from "./change";
import { erasedUpTo } from "./pins";
import { getConversationsbyId } from "./read";

type Protection = keyof typeof WAITING;

const PROTECTIONS = Object.keys(WAITING) as Protection[];

const isUnset = (column: Protection) => `ifnull(${column}, '') IN ('', 0)`;

/** For chats whose rows are about to go in the same commit. */
export function keepProtections({ sql, params = [] }: SqlStatement): SqlStatement[] {
  return PROTECTIONS.map((column) => {
    const noting = insertSelecting("erasedMessages", {
      erasedFor: "isChatFor",
      chatId: "chatId",
      messageId: `'${WAITING[column]}'`,
      author: column,
      erasedAt: "?",
    });
    return {
      sql: `${noting} FROM conversations WHERE ${sql} AND NOT ${isUnset(column)} ON CONFLICT DO NOTHING`,
      params: [getAccurateTime(), ...params],
    };
  });
}

/** An erasure of the account's own takes what has waited since before it. */
export function forgetProtections(chatId: string, account: string, upTo: number): SqlStatement {
  return {
    sql: `DELETE FROM erasedMessages
          WHERE erasedFor = ? AND chatId = ? AND ${IS_WAITING} AND erasedAt <= ?`,
    params: [account, chatId, upTo],
  };
}

/** Has it wait if the chat isn't here: another device may have chosen it ahead of the first message. */
function leave(
  chatId: string,
  column: Protection,
  value: string | boolean,
  account: string,
): SqlStatement[] {
  const noting = insertSelecting("erasedMessages", {
    erasedFor: "?",
    chatId: "?",
    messageId: "?",
    author: "?",
    erasedAt: "?",
  });
  const key = [account, chatId, WAITING[column]];
  const text = typeof value === "string" ? value : String(Number(value));
  return [
    {
      sql: "DELETE FROM erasedMessages WHERE erasedFor = ? AND chatId = ? AND messageId = ?",
      params: key,
    },
    {
      sql: `${noting} WHERE NOT EXISTS
            (SELECT 1 FROM conversations WHERE isChatFor = ? AND chatId = ?)`,
      params: [...key, text, getAccurateTime(), account, chatId],
    },
  ];
}

const recalled = (column: Protection) => `${column} = iif(${isUnset(column)}, ifnull((
  SELECT author FROM erasedMessages note WHERE erasedFor = isChatFor
    AND note.chatId = conversations.chatId AND messageId = '${WAITING[column]}'), ${column}), ${column})`;

const WITH_WAITING = `EXISTS (SELECT 1 FROM erasedMessages note
  WHERE erasedFor = isChatFor AND note.chatId = conversations.chatId AND ${IS_WAITING})`;

/** For a chat that has just been stored. */
export function recallProtections(chatId: string, account: string): SqlStatement {
  return {
    sql: `UPDATE conversations SET ${PROTECTIONS.map(recalled).join(", ")}
          WHERE isChatFor = ? AND chatId = ? AND ${WITH_WAITING}
          RETURNING ${PROTECTIONS.join(", ")}`,
    params: [account, chatId],
  };
}

const IS_RECALLED = `${IS_WAITING}
  AND chatId IN (SELECT chatId FROM conversations WHERE isChatFor = erasedFor)`;

/** To follow that in the same commit. If the chat wasn't stored after all, they go on waiting. */
export const forgetRecalled = (chatId: string, account: string): SqlStatement => ({
  sql: `DELETE FROM erasedMessages WHERE erasedFor = ? AND chatId = ? AND ${IS_RECALLED}`,
  params: [account, chatId],
});

/** For notes that a backup has brought back: their chats may be here by now. */
export const recallRestored = (account: string): SqlStatement[] => [
  {
    sql: `UPDATE conversations SET ${PROTECTIONS.map(recalled).join(", ")}
          WHERE isChatFor = ? AND ${WITH_WAITING}`,
    params: [account],
  },
  {
    sql: `DELETE FROM erasedMessages WHERE erasedFor = ? AND ${IS_RECALLED}`,
    params: [account],
  },
];

/** It writes before it waits. */
export async function protect<Column extends Protection>(
  chatId: string,
  column: Column,
  value: ConversationRecord[Column],
  account: string,
): Promise<void> {
  await Promise.all([
    changeConversation(chatId, { [column]: value }, account),
    writeAll(leave(chatId, column, value, account)),
  ]);
}

/** As it was chosen for a chat, be that here or not. */
export async function findProtection(chatId: string, column: Protection, account: string) {
  const chat = await getConversationsbyId(chatId, account);
  if (chat) return chat[column];
  const note = { erasedFor: account, chatId, messageId: WAITING[column] };
  return (await findRow("erasedMessages", note))?.author;
}

/** One message of a link has to hold them all. */
const MOST_NOTES = 1000;

export type WaitingNote = Pick<
  Row<"erasedMessages">,
  "chatId" | "messageId" | "author" | "erasedAt"
>;

/** What waits for chats that aren't here, and when it was chosen. For a linked device. */
export function getWaitingNotes(account: string): Promise<WaitingNote[]> {
  return readRows<WaitingNote>(
    `SELECT chatId, messageId, author, erasedAt FROM erasedMessages
     WHERE erasedFor = ? AND (${IS_WAITING} OR ${CHOICE}) AND chatId IN
       (SELECT chatId FROM erasedMessages WHERE erasedFor = ? AND ${IS_WAITING})
     ORDER BY erasedAt DESC LIMIT ?`,
    [account, account, MOST_NOTES],
  );
}

/** What is known here already stays as it is. */
export async function addWaitingNotes(
  account: string,
  notes: readonly WaitingNote[],
): Promise<void> {
  const noting = insertSelecting("erasedMessages", {
    erasedFor: "?1",
    chatId: "value ->> 'chatId'",
    messageId: "value ->> 'messageId'",
    author: "value ->> 'author'",
    erasedAt: "value ->> 'erasedAt'",
  });
  await write(
    `${noting} FROM jsonb_each(?2) WHERE NOT EXISTS (SELECT 1 FROM conversations
         WHERE isChatFor = ?1 AND chatId = value ->> 'chatId')
       AND NOT EXISTS (SELECT 1 FROM erasedMessages known WHERE known.erasedFor = ?1
         AND known.chatId = value ->> 'chatId' AND known.messageId = value ->> 'messageId')`,
    [account, JSON.stringify(notes)],
  );
}

/** As which change the other devices hear of each. */
const TOLD_AS = { voiceFilter: "voiceFilter", isSavingForbidden: "allowDownload" } as const;

interface ChosenProtection {
  chatId: string;
  type: (typeof TOLD_AS)[Protection];
  value: string;
  /** 0 where an earlier release has stored it without a date. */
  chosenAt: number;
}

/**
 * All that the account has chosen, for chats that are here or not. Without a date, only what protects counts as chosen. An
 * empty voice never does: the chat was erased and has come back. A date from before that says nothing of what holds now.
 */
export async function getProtections(account: string): Promise<ChosenProtection[]> {
  const chosen = PROTECTIONS.map((column) =>
    readRows<ChosenProtection>(
      `SELECT stored.chatId, ?2 AS type, value, ifnull(erasedAt, 0) AS chosenAt
       FROM (SELECT chatId, CAST(${column} AS TEXT) AS value, isGroup FROM conversations
           WHERE isChatFor = ?1
         UNION ALL SELECT chatId, author, 0 FROM erasedMessages
           WHERE erasedFor = ?1 AND messageId = '${WAITING[column]}') stored
       LEFT JOIN erasedMessages note ON erasedFor = ?1 AND note.chatId = stored.chatId
         AND messageId = 'setting ' || ?2 AND author = ?1
         AND erasedAt > (${erasedUpTo("?1", "stored.chatId")} AND isGroup IS NOT 1)
       WHERE value <> '' AND (erasedAt IS NOT NULL OR value NOT IN ('0', ?3))`,
      [account, TOLD_AS[column], NO_VOICE_FILTER],
    ),
  );
  return (await Promise.all(chosen)).flat();
}

/** For a choice without a date: one that an erasure has reset here doesn't come before it. */
export async function forgetResetChoices(chatId: string, account: string): Promise<void> {
  // A group keeps them.
  if (!isOneToOne(chatId)) return;
  for (const column of PROTECTIONS) {
    if (await findProtection(chatId, column, account)) continue;
    await write(
      `DELETE FROM erasedMessages WHERE erasedFor = ?1 AND chatId = ?2 AND messageId = ?3
         AND author = ?1 AND erasedAt <= (${erasedUpTo("?1", "?2")})`,
      [account, chatId, `setting ${TOLD_AS[column]}`],
    );
  }
}

const savings = createAccountMemory(() => ({ areTakenOver: false }));

/**
 * Earlier releases keep among the preferences who may save, and before that one choice of all accounts here, which holds for
 * an account that hasn't chosen since. Both stay there for whoever goes back to one of them, and may forbid it there. So
 * each run looks once.
 */
export async function takeOverSavingChoices(): Promise<void> {
  const accounts = await readRows<{ userNumber: string }>("SELECT userNumber FROM user");
  const owed = accounts.filter(({ userNumber }) => !savings.of(userNumber).areTakenOver);
  if (owed.length === 0) return;
  await device.settings.whenComplete();
  const stored = (["ALLOW_DOWNLOAD", "SHARED_ALLOW_DOWNLOAD"] as const).flatMap(
    storedPrefs.claimsOf,
  );
  for (const { userNumber } of owed) {
    for (const { chat = "", account = userNumber } of stored) {
      if (account !== userNumber || !isOneToOne(chat) || !chat.includes(account)) continue;
      const own = prefs.ALLOW_DOWNLOAD.of(chat, account);
      const choice = own.isStored() ? own : prefs.SHARED_ALLOW_DOWNLOAD.of(chat, account);
      if (choice.get() || isOn(await findProtection(chat, "isSavingForbidden", account))) continue;
      await protect(chat, "isSavingForbidden", true, account);
    }
    savings.of(userNumber).areTakenOver = true;
  }
}
