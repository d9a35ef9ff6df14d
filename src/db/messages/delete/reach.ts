/** How far an erasure reaches: its stamp, and what the device that makes it has seen. */
import { tolerate } from "@/core/debugLog";
import { getAccurateTime, getUniqueMessageTime, keepStampsAfter } from "@/core/time/clock";
import { boundedTime, CALL_TIMES_DIFFER_BY_MS } from "@/wire/time";
import { readCount, readRows } from "../../engine/execute";
import { and, CALL, type Filter, inChat, ofAccount, typeHas, WRITTEN_NOTE, where } from "../filter";
import { ALL_CHATS, type Erasure } from "./erasures";
import { WRITTEN_AT } from "./markers";

const SHOWN = typeHas("shown");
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

/** The notes to self that no other device has yet. Empty for any other chat. */
export async function getQueuedNotes(account: string, chatId: string): Promise<string[]> {
  const queued = and(inChat(account, chatId), WRITTEN_NOTE, where(IS_QUEUED, account));
  const sql = `SELECT created FROM messages WHERE ${queued.sql}`;
  return (await readRows<{ created: string }>(sql, queued.params)).map(({ created }) => created);
}

const HAS_AUTHOR = "ifnull(user, '') <> ''";

/** When the newest message that has passed the server was written. */
export function getLastExchange(account: string, chatId = ALL_CHATS): Promise<number> {
  return newestOf(and(messagesIn(chatId, account), HAS_AUTHOR, isntWaiting(account)));
}

/** Messages that the other device had, and the notices that each device writes for itself. */
export function wasThere({ upTo, seenUpTo = upTo }: Erasure, account: string): Filter {
  const cameLater = `${HAS_AUTHOR} AND ${SHOWN} AND ${NO_SETTING} AND ${WRITTEN_AT} > ? + iif(${CALL}, ?, 0)`;
  return and(isntWaiting(account), where(`NOT (${cameLater})`, seenUpTo, CALL_TIMES_DIFFER_BY_MS));
}
