import { tolerate } from "@/core/debugLog";
import { isOneToOne } from "@/wire/chatId";
import { EMsgTypes } from "@/wire/enums";
import type { MessagePage, MessageRecord } from "@/wire/records/message";
import { currentAccount } from "../engine/account";
import { readRow, readRows } from "../engine/execute";
import { NO_TEXT, TOMBSTONE } from "../schema/tables/messageIndexes";
import { and, CALL, type Filter, inChat, shownInChatFilter, typeHas, where } from "./filter";
import { messagesBy, selectMessages } from "./rows";

const FIRST_CHUNK_SIZE = 50;
export const NO_LIMIT = -1;
/** From this many on, the chat offers to tidy its calls and notices away. */
const NOTEWORTHY_LOGS = 3;

export const BY_TIME = messagesBy("byTime");
const EVENTS = `${messagesBy("events")} WHERE ${NO_TEXT}`;
export const NO_REACTION = `type <> '${EMsgTypes.reaction}'`;

type Logs = Pick<MessagePage, "created" | "previousCreated" | "callLogsCount">;
export const NO_LOGS: Logs = { created: "", previousCreated: "", callLogsCount: 0 };

const emptyPage = (): MessagePage => ({ hasOlder: false, data: [], ...NO_LOGS });

/**
 * `limit` counts times, so two people who wrote in the same millisecond share a page. If one author
 * has two messages of the same time, the one that was stored first is shown, and a later one can't
 * replace it. What was noted in his name (`idOfNote`) hides none.
 */
export function newestFirst(
  { sql, params }: Filter,
  limit: number,
  cut: "DESC" | "ASC" = "DESC",
): Promise<MessageRecord[]> {
  const times = `SELECT json_group_array(id) AS ids FROM ${BY_TIME} WHERE ${sql}
    GROUP BY time ORDER BY time ${cut} LIMIT ?`;
  const ids = `SELECT min(m.id) FROM (${times}) AS page CROSS JOIN json_each(page.ids) AS listed
    CROSS JOIN messages AS m ON m.id = listed.value GROUP BY m.time, m.user, instr(m.created, '.') > 0`;
  return selectMessages(where(`id IN (${ids})`, ...params, limit), {
    rest: "ORDER BY time DESC, id DESC",
  });
}

/** `entries` selects `created` and `counted`, the time of an entry that counts. */
async function summariseLogs(entries: Filter): Promise<Logs> {
  const [newest, previous] = await readRows<{ created: string; total: number }>(
    `WITH logs AS MATERIALIZED (${entries.sql})
     SELECT created, (SELECT count(DISTINCT counted) FROM logs) AS total
     FROM logs ORDER BY created DESC LIMIT 2`,
    entries.params,
  );
  if (!newest || newest.total < NOTEWORTHY_LOGS) return NO_LOGS;
  return {
    created: newest.created,
    previousCreated: previous?.created ?? "",
    callLogsCount: newest.total,
  };
}

export function callLogs(chat: Filter): Promise<Logs> {
  const calls = `SELECT created, time AS counted FROM ${EVENTS}`;
  return summariseLogs(where(`${calls} AND ${chat.sql} AND ${CALL}`, ...chat.params));
}

const EVENT = typeHas("clutter", "call");

/** Of a pair's calls and notices. Whoever marks the newest asks here, or the mark would jump about. */
export function getLogSummary(chatId: string, account = currentAccount()): Promise<Logs> {
  if (!isOneToOne(chatId)) return Promise.resolve(NO_LOGS);
  const chat = inChat(account, chatId);
  const select = `SELECT created, iif(${shownInChatFilter}, time, NULL) AS counted FROM`;
  const events = `${select} ${EVENTS} AND ${chat.sql} AND ${EVENT}`;
  const tombstones = `${select} ${messagesBy("tombstones")}
    WHERE ${chat.sql} AND ${TOMBSTONE} AND ${typeHas("clutterOnceErased")}`;
  return summariseLogs(where(`${events} UNION ALL ${tombstones}`, ...chat.params, ...chat.params));
}

type Stretch = Pick<MessagePage, "data" | "hasOlder">;

/** Looks one step past the page: a count of the chat would cost many times the page itself. */
export async function withHasOlder(
  messages: Promise<MessageRecord[]>,
  listed: Filter,
): Promise<Stretch> {
  const data = await messages;
  const { sql, params } = and(listed, where("time < ?", data.at(-1)?.time ?? ""));
  const older = await readRow(`SELECT 1 FROM ${BY_TIME} WHERE ${sql} LIMIT 1`, params);
  return { data, hasOlder: older !== null };
}

/** A chat's first page, and whether more follows, from a single query: somebody waits for it. */
async function newestPage(listed: Filter): Promise<Stretch> {
  const found = await newestFirst(listed, FIRST_CHUNK_SIZE + 1);
  const times = new Set(found.map(({ time }) => time));
  if (times.size <= FIRST_CHUNK_SIZE) return { data: found, hasOlder: false };
  const next = found.at(-1)?.time;
  return { data: found.filter(({ time }) => time !== next), hasOlder: true };
}

export async function assemble(
  stretch: Promise<Stretch>,
  summary: Logs | Promise<Logs>,
): Promise<MessagePage> {
  const parts = Promise.all([stretch, summary]);
  const page = parts.then(([messages, logs]) => ({ ...messages, ...logs }));
  const read = await tolerate("Reading a page of messages", page);
  return read?.data.length ? read : emptyPage();
}

/** The newest messages of a chat; for a search all of them, reactions included. */
export function getConversationsFirstChunk(
  chatId: string,
  isSearching = false,
): Promise<MessagePage> {
  const chat = inChat(currentAccount(), chatId);
  const shown = and(chat, shownInChatFilter);
  const listed = and(shown, !isSearching && NO_REACTION);
  const messages = isSearching
    ? withHasOlder(newestFirst(listed, NO_LIMIT), listed)
    : newestPage(listed);
  return assemble(messages, getLogSummary(chatId));
}

/** More than a chat's screen holds at first on each side of the message at which it opens. */
const AROUND = 150;

/**
 * Like `getConversationsFirstChunk`, for a chat that opens at an older message: its newest one,
 * then those around `time`. If there is none of that time, gives the first page.
 */
export async function getMessagesAround(chatId: string, time: string): Promise<MessagePage> {
  const [first, newer, older] = await Promise.all([
    getConversationsFirstChunk(chatId),
    getMessageStretch(chatId, { from: time, limit: AROUND, keep: "oldest" }),
    getMessageStretch(chatId, { until: time, limit: AROUND }),
  ]);
  if (older[0]?.time !== time) return first;
  const around = [...first.data.slice(0, 1), ...newer, ...older];
  const data = [...new Map(around.map((message) => [message.id, message])).values()];
  return { ...first, data, hasOlder: older.length >= AROUND };
}

/** Bounds are times; one that is missing leaves that side open. */
export interface MessageStretch {
  from?: string | undefined;
  until?: string | undefined;
  limit?: number;
  /** Which end the limit keeps. */
  keep?: "newest" | "oldest";
}

/** What a chat shows between two times, both included, newest first. It counts nothing. */
export function getMessageStretch(
  chatId: string,
  { from, until, limit = NO_LIMIT, keep = "newest" }: MessageStretch,
  account = currentAccount(),
): Promise<MessageRecord[]> {
  const stretch = and(
    inChat(account, chatId),
    shownInChatFilter,
    NO_REACTION,
    from !== undefined && where("time >= ?", from),
    until !== undefined && where("time <= ?", until),
  );
  return newestFirst(stretch, limit, keep === "newest" ? "DESC" : "ASC");
}
