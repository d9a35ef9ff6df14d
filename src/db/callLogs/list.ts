/*
 * Supplies the call list, the missed calls and the number on the badge. The list comes from the
 * call messages and then takes the names saved for friends, and the missed calls are filtered out
 * of it. The lookup by id and the badge start from the `callLogs` table instead.
 */
import { ECallType } from "@/wire/enums";
import { type CallLogRecord, isMissedIncoming, toCallLog } from "@/wire/records/callLog";
import { currentAccount } from "../engine/account";
import { findRow, readCount } from "../engine/execute";
import { readCalls } from "../messages/callMessages";
import { CALL } from "../messages/filter";
import { messagesBy } from "../messages/rows";
import { getFriendInPreferences } from "../profiles/preferenceCopy";
import { NO_TEXT } from "../schema/tables/messageIndexes";

/**
 * Limits the messages read, not the calls found: one that can't be decoded still uses up a place.
 * The badge stops counting here too.
 */
const LIST_LIMIT = 100;

function withSavedName(call: CallLogRecord, account: string): CallLogRecord {
  const isMine = call.caller === account;
  // The name belongs to the other party: the receiver of a call this account made, otherwise the
  // caller.
  const name = getFriendInPreferences(isMine ? call.receiver : call.caller, account)?.userName;
  if (!name) return call;
  return isMine ? { ...call, receiverName: name } : { ...call, callerName: name };
}

/** Newest first. */
export async function getAllCallLogs(account = currentAccount()): Promise<CallLogRecord[]> {
  return (await readCalls(account, LIST_LIMIT)).map(({ call }) => withSavedName(call, account));
}

/** In whichever account: the ids of calls are unique on the phone. */
export async function getCallLogById(id: string): Promise<CallLogRecord | null> {
  const row = await findRow("callLogs", { id });
  // The table keeps the number under `caller`, while `toCallLog` is given it as `from`.
  return row && { ...toCallLog({ ...row, from: row.caller }), logId: String(row.logId) };
}

/**
 * Reaches back no further than the list does, so a missed call older than the newest 100 call
 * messages is left out.
 */
export async function getAllMissedCalls(): Promise<CallLogRecord[]> {
  return (await getAllCallLogs()).filter(isMissedIncoming);
}

/** The missed calls not seen yet whose message is still in its chat. The message's id may have a fraction (`idOfNote`). */
export function getLogCount(account = currentAccount()): Promise<number> {
  return readCount(
    `SELECT count(*) FROM (SELECT 1 FROM callLogs
       WHERE isLogFor = ? AND isLogSeen = 0 AND caller != isLogFor AND status = ?
         AND CAST(dateAdded AS INTEGER) IN
           (SELECT CAST(created AS INTEGER) FROM ${messagesBy("events")}
              WHERE isMessageFor = ? AND ${NO_TEXT} AND ${CALL})
       LIMIT ?)`,
    [account, ECallType.MISSED, account, LIST_LIMIT],
  );
}
