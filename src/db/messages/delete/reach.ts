/** How far an erasure reaches: its stamp, and what the device that makes it has seen. */

import { tolerate } from "@/core/debugLog";
import { getAccurateTime, getUniqueMessageTime, keepStampsAfter } from "@/core/time/clock";
import { firstNamed, type NamedMessage } from "@/wire/socket/shapes";
import { boundedTime, CALL_TIMES_DIFFER_BY_MS } from "@/wire/time";
import { readCount, readRows } from "../../engine/execute";
import { and, CALL, type Filter, inChat, ofAccount, typeHas, WRITTEN_NOTE, where } from "../filter";
import { ALL_CHATS, type Erasure } from "./erasures";
import { WRITTEN_AT } from "./markers";

const SHOWN = typeHas("shown");
const CONTENT = typeHas("content");
export const NO_SETTING = `${typeHas("setting")} IS NOT 1`;

const messagesIn = (chatId: string, account: string) =>
  chatId === ALL_CHATS ? ofAccount(account) : inChat(account, chatId);

function newestOf({ sql, params }: Filter): Promise<number> {
  const newest = readCount(`SELECT max(${WRITTEN_AT}) FROM messages WHERE ${sql}`, params);
  return tolerate("Dating the newest message", newest, 0);
}

/**
 * Stamps an erasure that is made here: with the present, or later if a message here is dated so. No
 * stamp is used twice, nor is that of a message: it is also the id of the event that tells of the
 * erasure, and the server ignores an id that it knows.
 */
export async function stampErasure(account: string, chatId = ALL_CHATS): Promise<number> {
  const newest = await newestOf(messagesIn(chatId, account));
  keepStampsAfter(boundedTime(newest, getAccurateTime()));
  return Math.max(newest + 1, getUniqueMessageTime());
}

/** A note to self shows no sent mark. Until it has left, its copy is in the socket's queue. */
const IS_QUEUED = `created IN (
  SELECT ifnull(iif(json_valid(eventData), eventData ->> '$.message.created', ''), '')
  FROM pendingSocketEvents WHERE eventFor = ?)`;

const isntWaiting = (account: string) =>
  where(`(isMine IS NOT 1 OR isMsgSent = 1 OR ${WRITTEN_NOTE} AND NOT ${IS_QUEUED})`, account);

const HAS_AUTHOR = "ifnull(user, '') <> ''";

/** When the newest message that has passed the server was written. */
export function getLastExchange(account: string, chatId = ALL_CHATS): Promise<number> {
  return newestOf(and(messagesIn(chatId, account), HAS_AUTHOR, isntWaiting(account)));
}

/** So many messages are named with an erasure. What was written before them is known by its time. */
const MOST_NAMED = 50;

/**
 * The newest messages that have been here, those included that are just leaving. Another device may still
 * have one that was removed here by itself, and not hear of that before it hears of the erasure.
 */
export async function getNewestHad(account: string, chatId: string): Promise<NamedMessage[]> {
  const { sql, params } = and(inChat(account, chatId), HAS_AUTHOR, CONTENT);
  const rows = await readRows<{ user: string; created: string }>(
    `SELECT user, created FROM messages WHERE ${sql}
     UNION SELECT author, messageId FROM erasedMessages
       WHERE erasedFor = ? AND chatId = ? AND author <> '' AND messageId NOT GLOB '*[^0-9.]*'
     ORDER BY created DESC LIMIT ${MOST_NAMED}`,
    [...params, account, chatId],
  );
  return rows.map(({ user, created }) => [user, created]);
}

export const isNamed = ({ had = [] }: Erasure) =>
  where(
    "(user, created) IN (SELECT value ->> 0, value ->> 1 FROM json_each(?))",
    JSON.stringify(had),
  );

/** Since the first message that the erasing device names, it had no other. */
export function isntMissed(erasure: Erasure): Filter | undefined {
  if (!erasure.had?.length) return undefined;
  const { sql, params } = isNamed(erasure);
  const isOther = `${HAS_AUTHOR} AND ${CONTENT} AND CAST(created AS INTEGER) > ? AND NOT ${sql}`;
  return where(`NOT (${isOther})`, firstNamed(erasure.had), ...params);
}

/**
 * Messages that the other device had, and the notices that each device writes for itself. It may have
 * had one that this device still takes for unsent.
 */
export function wasThere(erasure: Erasure, account: string): Filter {
  const { upTo, seenUpTo = upTo } = erasure;
  const cameLater = `${HAS_AUTHOR} AND ${SHOWN} AND ${NO_SETTING} AND ${WRITTEN_AT} > ? + iif(${CALL}, ?, 0)`;
  const byTime = where(`NOT (${cameLater})`, seenUpTo, CALL_TIMES_DIFFER_BY_MS);
  const named = isNamed(erasure);
  const waiting = isntWaiting(account);
  // No notice of a setting outlasts an erasure, on whichever device.
  return where(
    `(${named.sql} OR (${typeHas("setting")} OR ${waiting.sql}) AND ${byTime.sql})`,
    ...[...named.params, ...waiting.params, ...byTime.params],
  );
}
