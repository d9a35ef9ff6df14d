/** The call list is built from the call messages in the chats; the table only feeds the badge. */
import { ECallType, EMsgTypes } from "@/wire/enums";
import { textFrom } from "@/wire/fields";
import { isRecord, recordFrom } from "@/wire/json";
import { type CallLogRecord, toCallLog } from "@/wire/records/callLog";
import { type MessageRecord, messageFrom } from "@/wire/records/message";
import { currentAccount } from "../engine/account";
import { readRows } from "../engine/execute";
import { CALL } from "../messages/filter";

const NO_LIMIT = -1;

export async function getAllCallMessages(account = currentAccount()): Promise<MessageRecord[]> {
  const sql = `SELECT * FROM messages WHERE isMessageFor = ? AND ${CALL} ORDER BY created`;
  return (await readRows(sql, [account])).map(messageFrom);
}

/** The server's, by which all phones know the call. Each has noted it at a time of its own. */
export function callIdOf({ content }: Pick<MessageRecord, "content">): string {
  const call = recordFrom(content);
  return textFrom(recordFrom(call.logData).id ?? call.id);
}

export async function getCallIds(createds: readonly string[]): Promise<string[]> {
  const wanted = new Set(createds);
  return (await getAllCallMessages()).filter(({ created }) => wanted.has(created)).map(callIdOf);
}

export interface CallInChat {
  conversationId: string;
  /** `dateAdded` is the message's `created`. */
  call: CallLogRecord;
}

type CallRow = Record<"conversationId" | "created" | "type" | "content", string>;

function callOf({ created, type, content }: CallRow, account: string): CallLogRecord | undefined {
  const decoded = recordFrom(content);
  const isMissedType = type === EMsgTypes.missedCall;
  const logData = decoded.logData ?? (isMissedType ? decoded : undefined);
  if (!isRecord(logData) || !logData.from) return undefined;

  const call = toCallLog(logData);
  const isMissed = isMissedType || decoded.missed === true;
  return {
    ...call,
    logId: created,
    dateAdded: created,
    status: isMissed ? ECallType.MISSED : call.status || "completed",
    isLogFor: account,
    isLogSeen: true,
  };
}

/** The calls among the newest `limit` call messages of one-to-one chats, hidden ones included. */
export async function readCalls(account: string, limit = NO_LIMIT): Promise<CallInChat[]> {
  const rows = await readRows<CallRow>(
    `SELECT conversationId, created, type, content FROM messages
     WHERE isMessageFor = ? AND ${CALL} AND conversationId LIKE 'chat_room_%'
       AND CAST(created AS INTEGER) > 0
     ORDER BY CAST(created AS INTEGER) DESC LIMIT ?`,
    [account, limit],
  );
  return rows.flatMap((row) => {
    const call = callOf(row, account);
    return call ? { conversationId: row.conversationId, call } : [];
  });
}

/** A call is reported by both phones and by the call service, and gets one notice in its chat. */
export async function hasCallNotice(id: string, account: string): Promise<boolean> {
  return id !== "" && (await readCalls(account)).some(({ call }) => call.id === id);
}
