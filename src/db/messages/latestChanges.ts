/**
 * When each author last edited a message or reacted to it, and when each setting of a chat was last chosen. The notes
 * lie among the markers of erased messages.
 */
import { getAccurateTime, keepStampsAfter } from "@/core/time/clock";
import { boundedTime, latestPlausible, writtenAt } from "@/wire/time";
import { readCount, readRows, write } from "../engine/execute";
import { insertStatement } from "../engine/statements";
import type { Row } from "../schema/catalogue";
import { CHOICE } from "../schema/tables/messageIndexes";
import type { Dated, Named } from "./delete/markers";
import { where } from "./filter";
import { groupByChat } from "./groupByChat";
import { messagesBy } from "./rows";

/**
 * Notes when this edit or reaction was written, or this setting of the chat chosen. `about` is the
 * id of the message that it changes, or "setting". False when its author has made a later one of
 * that kind: a change that was put off, by the server or by this disk, may come last. A date in the
 * future doesn't count as later, or it would hold for hours against whatever follows.
 */
export async function noteIfLatest(
  change: Dated & { type: string },
  about: string,
  account: string,
): Promise<boolean> {
  const { conversationId, type, user } = change;
  const madeAt = writtenAt(change);
  if (user === account) keepStampsAfter(boundedTime(madeAt, getAccurateTime()));
  // A message's id comes first, so that the note goes with its chat as a marker does.
  const { sql, params = [] } = insertStatement("erasedMessages", {
    erasedFor: account,
    chatId: conversationId,
    messageId: `${about} ${type}`,
    author: user,
    erasedAt: madeAt,
  });
  const { rowsAffected } = await write(
    `${sql} ON CONFLICT DO UPDATE SET erasedAt = excluded.erasedAt
     WHERE erasedAt <= excluded.erasedAt OR erasedAt > ?`,
    [...params, latestPlausible(getAccurateTime())],
  );
  return rowsAffected > 0;
}

type Noted = Pick<Named, "conversationId" | "user"> & { type: string };

const noteOn = ({ conversationId, user, type }: Noted, about: string, account: string) =>
  where(
    "erasedFor = ? AND chatId = ? AND messageId = ? AND author = ?",
    ...[account, conversationId, `${about} ${type}`, user],
  );

/** When the latest change of that kind was made, as `noteIfLatest` has noted; 0 if there was none. */
export function getNotedTime(change: Noted, about: string, account: string): Promise<number> {
  const { sql, params } = noteOn(change, about, account);
  return readCount(`SELECT erasedAt FROM erasedMessages WHERE ${sql}`, params);
}

const MOST_NOTES = 224;

export type ChangeNote = Pick<Row<"erasedMessages">, "messageId" | "author" | "erasedAt">;

/**
 * The latest notes on each chat's newest messages, and all on its settings. For a linked device, which is given no more
 * messages than these, and may hear of earlier changes.
 */
export async function getChangeNotes(
  account: string,
  { newest }: { newest: number },
): Promise<Record<string, ChangeNote[]>> {
  // A note's name begins with that of its message, or with "setting", which comes behind all of these.
  const notes = await readRows<ChangeNote & { chatId: string }>(
    `WITH chats AS MATERIALIZED (
       SELECT chatId, ifnull((SELECT created FROM ${messagesBy("byKey")}
         WHERE isMessageFor = isChatFor AND conversationId = chatId
         ORDER BY created DESC LIMIT 1 OFFSET ? - 1), '') AS since
       FROM conversations WHERE isChatFor = ?)
     SELECT chatId, messageId, author, erasedAt FROM (
       SELECT note.*, row_number() OVER (PARTITION BY chatId
         ORDER BY ${CHOICE} DESC, erasedAt DESC) AS place
       FROM chats CROSS JOIN erasedMessages note USING (chatId)
       WHERE erasedFor = ? AND messageId >= since AND messageId LIKE '% %')
     WHERE place <= ?`,
    [newest, account, account, MOST_NOTES],
  );
  // Devices of earlier releases take no note that doesn't name its chat.
  return groupByChat(notes, ({ chatId }) => chatId);
}

/** For a change that doesn't hold after all. */
export async function setNotedTime(
  change: Noted & { at: number },
  about: string,
  account: string,
): Promise<void> {
  const { sql, params } = noteOn(change, about, account);
  await write(`UPDATE erasedMessages SET erasedAt = ? WHERE ${sql}`, [change.at, ...params]);
}

/**
 * The account's change of that time, with the id of the message that it is `about`. Nothing if that has been changed in the
 * same way since.
 */
export async function findChange(
  { chatId, madeAt }: { chatId: string; madeAt: string },
  account: string,
): Promise<{ about: string; type: string } | undefined> {
  const [note] = await readRows<{ messageId: string }>(
    `SELECT messageId FROM erasedMessages
       WHERE erasedFor = ?1 AND chatId = ?2 AND author = ?1 AND erasedAt = CAST(?3 AS INTEGER)
         AND messageId LIKE '% %'`,
    [account, chatId, madeAt],
  );
  const [about = "", type = ""] = note?.messageId.split(" ") ?? [];
  return note && { about, type };
}
