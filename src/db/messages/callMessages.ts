/** The call list is built from the call messages in the chats; the table only feeds the badge. */
import { partnerInChat } from "@/wire/chatId";
import { ECallType, EMsgTypes } from "@/wire/enums";
import { textFrom } from "@/wire/fields";
import { isRecord, recordFrom } from "@/wire/json";
import { type CallLogRecord, type ReportedCall, toCallLog } from "@/wire/records/callLog";
import { type MessageKey, type MessageRecord, messageFrom } from "@/wire/records/message";
import { currentAccount } from "../engine/account";
import { readRows } from "../engine/execute";
import { NO_TEXT } from "../schema/tables/messageIndexes";
import { and, CALL, inChat, oneOf, shownInChatFilter, where } from "./filter";
import { messagesBy, selectMessages } from "./rows";

const NO_LIMIT = -1;
const DAY_MS = 24 * 60 * 60 * 1000;
const MOST_NEARBY = 100;

export async function getAllCallMessages(account = currentAccount()): Promise<MessageRecord[]> {
  const sql = `SELECT * FROM messages WHERE isMessageFor = ? AND ${CALL} ORDER BY created`;
  return (await readRows(sql, [account])).map(messageFrom);
}

/**
 * The call's id from the server, by which all phones know it. Each phone has noted the call at a
 * time of its own. Whoever judges a notice by its id asks here, or a sender could show one reader
 * this id and the next another.
 */
export function callIdIn(notice: Record<string, unknown>): string {
  return textFrom(recordFrom(notice.logData).id || notice.id);
}

export const callIdOf = ({ content }: Pick<MessageRecord, "content">) =>
  callIdIn(recordFrom(content));

/** The marker of a deleted call: its notice may still come, under a time of its own. */
export const deletedCall = (id: string, account: string) => ({
  conversationId: "",
  created: `call ${id}`,
  user: account,
});

export async function getCallIds(chatId: string, createds: readonly string[]): Promise<string[]> {
  const listed = and(inChat(currentAccount(), chatId), CALL, oneOf("created", createds));
  return (await selectMessages(listed)).map(callIdOf);
}

/** By the ids of their messages. */
export async function getCallsShownIn(chatId: string): Promise<string[]> {
  const shown = and(inChat(currentAccount(), chatId), CALL, shownInChatFilter);
  return (await selectMessages(shown)).map(({ created }) => created);
}

export interface CallInChat {
  conversationId: string;
  /** `dateAdded` is the message's `created`. */
  call: CallLogRecord;
}

type CallRow = Record<"conversationId" | "created" | "type" | "content", string>;

/** Whatever a notice says, its call was between the two people of its chat. The notice only tells who called whom. */
function partiesOf({ caller }: ReportedCall, chatId: string, account: string) {
  const partner = partnerInChat(chatId, account) ?? "";
  return caller === account
    ? { caller: account, receiver: partner }
    : { caller: partner, receiver: account };
}

function callOf(row: CallRow, account: string): CallLogRecord | undefined {
  const { conversationId, created, type, content } = row;
  const decoded = recordFrom(content);
  const isMissedType = type === EMsgTypes.missedCall;
  const logData = decoded.logData ?? (isMissedType ? decoded : undefined);
  if (!isRecord(logData) || !logData.from) return undefined;

  const call = toCallLog(logData);
  const isMissed = isMissedType || decoded.missed === true;
  return {
    ...call,
    ...partiesOf(call, conversationId, account),
    id: callIdIn(decoded),
    logId: created,
    dateAdded: created,
    status: isMissed ? ECallType.MISSED : call.status || "completed",
    isLogFor: account,
    isLogSeen: true,
  };
}

/**
 * The calls among the newest `limit` call messages of one-to-one chats, hidden ones included. Only
 * those that hold `part` are decoded: there may be thousands.
 */
export async function readCalls(
  account: string,
  limit = NO_LIMIT,
  part = "",
): Promise<CallInChat[]> {
  // The index alone tells which are the newest; the rows of years lie all over the file.
  const newest = `SELECT id FROM ${messagesBy("events")}
    WHERE isMessageFor = ? AND ${NO_TEXT} AND ${CALL} AND conversationId LIKE 'chat_room_%'
      AND CAST(created AS INTEGER) > 0
    ORDER BY CAST(created AS INTEGER) DESC LIMIT ?`;
  const rows = await readRows<CallRow>(
    `SELECT conversationId, created, type, content FROM messages
     WHERE id IN (${newest}) AND instr(content, ?) ORDER BY CAST(created AS INTEGER) DESC`,
    [account, limit, part],
  );
  return rows.flatMap((row) => {
    const call = callOf(row, account);
    return call ? { conversationId: row.conversationId, call } : [];
  });
}

/** A call is reported by both phones and by the call service, and gets one notice in its chat. */
export async function hasCallNotice(id: string, account: string): Promise<boolean> {
  return id !== "" && (await readCalls(account, NO_LIMIT, id)).some(({ call }) => call.id === id);
}

/** Only a few calls of that day are looked through, since a friend can send thousands. */
function callsNear({ conversationId, created }: MessageKey, account: string) {
  const [from = "", to = ""] = [-DAY_MS, DAY_MS].map((ms) => String(Number(created) + ms));
  const { sql, params } = and(
    inChat(account, conversationId),
    `${CALL} AND ${NO_TEXT}`,
    where("created BETWEEN ? AND ?", from, to),
  );
  return readRows<Pick<MessageRecord, "content" | "created" | "time">>(
    `SELECT content, created, time FROM ${messagesBy("events")} WHERE ${sql} LIMIT ${MOST_NEARBY}`,
    params,
  );
}

/** The time at which this phone has noted the call that another phone names. */
export async function findTimeOfSameCall(
  id: string,
  near: MessageKey,
  account: string,
): Promise<string | undefined> {
  if (id === "") return undefined;
  return (await callsNear(near, account)).find((notice) => callIdOf(notice) === id)?.created;
}

/** The id of the call that was the chat's last at that moment, if it was of that day. */
export async function findLastCallBy(
  moment: MessageKey,
  account: string,
): Promise<string | undefined> {
  const notices = await callsNear(moment, account);
  const last = notices
    .filter(({ time }) => Number(time) <= Number(moment.created))
    .toSorted((one, other) => Number(one.created) - Number(other.created))
    .at(-1);
  return last && callIdOf(last);
}
