/** What is remembered of erased messages, without their content, so that none of them comes back. */
import { getAccurateTime } from "@/core/time/clock";
import type { SqlStatement } from "@/device";
import { hasTrait } from "@/wire/messageTypes";
import type { MessageRecord } from "@/wire/records/message";
import type { NamedMessage } from "@/wire/socket/shapes";
import { CALL_TIMES_DIFFER_BY_MS, latestPlausible, writtenAt } from "@/wire/time";
import { currentAccount } from "../../engine/account";
import { readCount, readRows, write, writeAll } from "../../engine/execute";
import { insertSelecting, insertStatement, insertStatements } from "../../engine/statements";
import { CHOICE, IS_WAITING } from "../../schema/tables/messageIndexes";
import { deletedCall } from "../callMessages";
import { and, byKey, type Filter, READABLE, where } from "../filter";
import { ALL_CHATS, NEVER_BACK } from "./erasures";

/** `writtenAt` of a row. */
export const WRITTEN_AT =
  "min(CAST(created AS INTEGER), CAST(ifnull(nullif(time, ''), created) AS INTEGER))";

/**
 * When the message of a row came. It may have waited for its author's line long after it was written, and then for
 * this phone. What an earlier release has stored doesn't say. A time later than `latest`, which is bound unless it is
 * given, was noted by a clock that ran ahead, and would keep the message until then.
 */
export const cameAt = (latest = "?") => `max(CAST(ifnull(nullif(time, ''), created) AS INTEGER),
  iif(isMine IS NOT 1 AND deliveredTime <= ${latest}, deliveredTime, 0))`;

/** Whether a row of `erasures` keeps the message out of any backup. */
export const isGoneBy = (latest?: string) =>
  `(upTo >= ${WRITTEN_AT} OR purgedUpTo >= ${cameAt(latest)})`;

/** A message comes again when an acknowledgement was lost, which the next connection makes up for. */
export const MARKER_LIFE_MS = 30 * 24 * 60 * 60 * 1000;

export type Named = Pick<MessageRecord, "conversationId" | "created" | "user">;
export type Dated = Named & Pick<MessageRecord, "time"> & { type?: string };

/** To run in the commit that removes these rows, before it does. */
export function markersFor({ sql, params }: Filter, author = where("user")): SqlStatement {
  const marks = insertSelecting("erasedMessages", {
    erasedFor: "isMessageFor",
    chatId: "conversationId",
    messageId: "created",
    author: author.sql,
    erasedAt: "?",
  });
  return {
    sql: `${marks} FROM messages WHERE ${sql} AND user <> '' ON CONFLICT DO NOTHING`,
    params: [...author.params, getAccurateTime(), ...params],
  };
}

/** How many of the newest rows may come again, since the server may still have them. */
const MOST_IN_DOUBT = 5000;
/**
 * To a server that was put back, others repeat what nobody has reported, and the account may hide what reaches it.
 * The limit keeps an erasure short.
 */
const MOST_REPEATED = 50_000;

const newest = (count: number) => `id > (SELECT max(id) FROM messages) - ${count}`;
const lately = () =>
  where(
    `(${newest(MOST_IN_DOUBT)}
      OR ${newest(MOST_REPEATED)} AND CAST(created AS INTEGER) > ?)`,
    getAccurateTime() - MARKER_LIFE_MS,
  );

/**
 * For a removal by age, which can be too large to list. It keeps out these rows when they come from
 * an older copy, or from a server that may still have them. An equally old message that has never
 * been here comes in.
 */
export function keepingOut(rows: Filter): SqlStatement[] {
  const { sql, params } = rows;
  const limits = insertSelecting("erasures", {
    erasedFor: "isMessageFor",
    chatId: "conversationId",
    upTo: "0",
    keptOutUpTo: "0",
    seenUpTo: "0",
    purgedUpTo: `max(${cameAt()})`,
  });
  const closing = {
    sql: `${limits} FROM messages WHERE ${sql} GROUP BY conversationId ${NEVER_BACK}`,
    params: [latestPlausible(getAccurateTime()), ...params],
  };
  return [closing, markersFor(and(rows, lately()))];
}

/**
 * Markers for an erased chat. Its row in `erasures` says more, and also keeps out messages without
 * naming their author, but it names the chat, and so goes with a self-destruct.
 */
export function markersForErased(chat: Filter, closedUpTo: number): SqlStatement {
  const author = where("iif(CAST(created AS INTEGER) BETWEEN 1 AND ?, '', user)", closedUpTo - 1);
  return markersFor(and(chat, READABLE, lately()), author);
}

/** Whatever of these is still on its way here stays out. */
export function markersForNamed(
  named: readonly NamedMessage[],
  chatId: string,
  account: string,
): SqlStatement {
  const marks = insertSelecting("erasedMessages", {
    erasedFor: "?",
    chatId: "?",
    messageId: "value ->> 1",
    author: "value ->> 0",
    erasedAt: "?",
  });
  return {
    sql: `${marks} FROM json_each(?) WHERE true ON CONFLICT DO NOTHING`,
    params: [account, chatId, getAccurateTime(), JSON.stringify(named)],
  };
}

/**
 * In one chat, beside the notes of changes. Whoever erases there may name messages that never were, and would fill the
 * phone with markers.
 */
const MOST_MARKERS = 20_000;

/** For messages that were erased before they came here, such as with a backup that is restored later. */
export async function keepOutNamed(
  named: readonly NamedMessage[],
  chatId: string,
  account: string,
): Promise<void> {
  const marked = await readCount(
    `SELECT count(*) FROM (SELECT 1 FROM erasedMessages
       WHERE erasedFor = ? AND chatId = ? AND messageId NOT LIKE '% %' LIMIT ?)`,
    [account, chatId, MOST_MARKERS],
  );
  const fitting = named.slice(0, MOST_MARKERS - marked);
  if (fitting.length > 0) await writeAll([markersForNamed(fitting, chatId, account)]);
}

interface NamelessMarker {
  messageId: string;
  erasedAt: number;
}

/**
 * For chats that went from this phone alone, when nothing may tell whom the account wrote with.
 * Read these before the chats go. An id is a time and names nobody. A digest of the id with the
 * names would: the times of a month are soon tried for anybody in question.
 */
export function readNamelessMarkers(account: string): Promise<NamelessMarker[]> {
  const call = deletedCall("", account).created;
  const now = getAccurateTime();
  const recent = lately();
  return readRows<NamelessMarker>(
    `SELECT created AS messageId, ? AS erasedAt FROM messages
       WHERE isMessageFor = ? AND user <> '' AND ${READABLE} AND ${recent.sql}
     UNION ALL SELECT ? || id, ? FROM callLogs WHERE isLogFor = ? AND id <> ''
     UNION ALL SELECT messageId, erasedAt FROM erasedMessages
       WHERE erasedFor = ? AND (messageId NOT GLOB '*[^0-9]*' OR messageId GLOB ? || '*')`,
    [now, account, ...recent.params, call, now, account, account, call],
  );
}

export async function storeNamelessMarkers(
  markers: readonly NamelessMarker[],
  account: string,
): Promise<void> {
  const rows = markers.map((marker) => ({ erasedFor: account, chatId: "", author: "", ...marker }));
  await writeAll(insertStatements("erasedMessages", rows));
}

export function markerOf({ conversationId, created, user }: Named, account: string): SqlStatement {
  const marker = {
    erasedFor: account,
    chatId: conversationId,
    messageId: created,
    author: user,
    erasedAt: getAccurateTime(),
  };
  return insertStatement("erasedMessages", marker, { onConflict: "ignore" });
}

/** For a notice that leaves no row and must not be obeyed twice. */
export async function markMessageKnown(message: Named, account: string): Promise<void> {
  await writeAll([markerOf(message, account)]);
}

const either = (...filters: Filter[]): Filter => ({
  sql: `(${filters.map(({ sql }) => sql).join(" OR ")})`,
  params: filters.flatMap(({ params }) => params),
});

function hasOwnMarker({ conversationId, created, user }: Named, account: string): Filter {
  return where(
    `EXISTS (SELECT 1 FROM erasedMessages
       WHERE erasedFor = ? AND chatId = ? AND messageId = ? AND author = ?)`,
    ...[account, conversationId, created, user],
  );
}

function hasMarker(message: Named, account: string): Filter {
  const nameless = { ...message, conversationId: "", user: "" };
  return either(hasOwnMarker(message, account), hasOwnMarker(nameless, account));
}

/** The time up to which an erasure keeps out messages that were on their way. */
function reachOver(type = ""): string {
  // A notice of a setting that the eraser never saw says nothing that a chat begun anew would need.
  if (hasTrait(type, "setting")) return "max(upTo, keptOutUpTo)";
  // The other phone's notice of a call that was noted here too.
  if (hasTrait(type, "call")) {
    return `max(keptOutUpTo, seenUpTo, min(upTo, seenUpTo + ${CALL_TIMES_DIFFER_BY_MS}))`;
  }
  if (hasTrait(type, "event")) return "max(keptOutUpTo, seenUpTo)";
  // However far the eraser had come, a text that its author wrote offline long before may be new here.
  return "keptOutUpTo";
}

function isWithin(message: Dated, account: string): Filter {
  return where(
    `EXISTS (SELECT 1 FROM erasures
       WHERE erasedFor = ? AND chatId IN (?, ?) AND ${reachOver(message.type)} >= ?)`,
    ...[account, message.conversationId, ALL_CHATS, writtenAt(message)],
  );
}

/** Holds when the message was erased here, by itself or with its chat. */
export function wasErased(message: Dated, account: string): Filter {
  return either(hasMarker(message, account), isWithin(message, account));
}

/** Like `wasErased`, for a message from a backup, which may bring back what went from this phone alone. */
export function wasErasedForGood(message: MessageRecord, account: string): Filter {
  const { conversationId, created, time, isMine, deliveredTime } = message;
  const isGone = where(
    `EXISTS (SELECT 1 FROM erasures,
         (SELECT ? AS created, ? AS time, ? AS isMine, ? AS deliveredTime)
       WHERE erasedFor = ? AND chatId IN (?, ?) AND ${isGoneBy()})`,
    ...[created, time, isMine, deliveredTime],
    ...[account, conversationId, ALL_CHATS, latestPlausible(getAccurateTime())],
  );
  return either(hasOwnMarker(message, account), isGone);
}

async function holds({ sql, params }: Filter): Promise<boolean> {
  return (await readCount(`SELECT ${sql}`, params)) > 0;
}

export function isMessageMarked(message: Named, account: string): Promise<boolean> {
  return holds(hasMarker(message, account));
}

/** Whether the message is stored, or was. */
export function isMessageKnown(message: Dated, account = currentAccount()): Promise<boolean> {
  const stored = and(byKey(account, message), READABLE);
  const erased = wasErased(message, account);
  const sql = `EXISTS (SELECT 1 FROM messages WHERE ${stored.sql}) OR ${erased.sql}`;
  return holds(where(sql, ...stored.params, ...erased.params));
}

/**
 * An earlier change may have waited on a device for any time. So the note of when a message was last changed, or a
 * setting chosen, lasts as long as its message or chat (`latestChanges.ts`).
 */
const IS_NOTE_IN_USE = `(
  EXISTS (SELECT 1 FROM messages WHERE isMessageFor = erasedFor
    AND conversationId = erasedMessages.chatId AND created = substr(messageId, 1, instr(messageId, ' ') - 1))
  OR ${IS_WAITING} OR ${CHOICE} AND (chatId = '' OR EXISTS (
    SELECT 1 FROM conversations WHERE isChatFor = erasedFor AND conversations.chatId = erasedMessages.chatId)))`;

/** Only once all that waited on the server has been taken in, however long the phone was away. */
export async function dropOldMarkers(account: string): Promise<void> {
  await write(
    `DELETE FROM erasedMessages WHERE erasedFor = ? AND erasedAt < ? AND NOT ${IS_NOTE_IN_USE}`,
    [account, getAccurateTime() - MARKER_LIFE_MS],
  );
}
