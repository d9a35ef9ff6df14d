/** A delete takes the calls' messages too: the list is built from them and would bring them back. */

import { tolerate } from "@/core/debugLog";
import type { SqlParam } from "@/device";
import { ECallType } from "@/wire/enums";
import { type CallLogRecord, isMissedIncoming } from "@/wire/records/callLog";
import { getLastMessageForChatInPreferences } from "../conversations/entries";
import { getConversationsCountbyId } from "../conversations/unread";
import { currentAccount } from "../engine/account";
import { readRows, writeAll } from "../engine/execute";
import { type CallInChat, deletedCall, readCalls } from "../messages/callMessages";
import { markerOf, markersFor } from "../messages/delete/markers";
import { and, byKey, CALL, oneOf } from "../messages/filter";
import { setLastMessageOnMessageDelete } from "../messages/lastMessage";
import { removal } from "../messages/rows";

/** Some of an account's calls, said once for the table and once for the messages. */
interface CallScope {
  condition: string;
  params: readonly SqlParam[];
  includes(call: CallLogRecord): boolean;
}

const ALL_CALLS: CallScope = { condition: "1", params: [], includes: () => true };

const MISSED_CALLS: CallScope = {
  condition: "status = ? AND caller != isLogFor",
  params: [ECallType.MISSED],
  includes: isMissedIncoming,
};

function callsWith(number: string): CallScope {
  return {
    condition: "? IN (caller, receiver)",
    params: [number],
    includes: (call) => call.caller === number || call.receiver === number,
  };
}

/** Without `upTo`, whenever they were made. */
function madeUpTo(scope: CallScope, upTo: number | undefined): CallScope {
  if (upTo === undefined) return scope;
  return {
    condition: `${scope.condition} AND CAST(ifnull(dateAdded, '') AS INTEGER) <= ?`,
    params: [...scope.params, upTo],
    includes: (call) => scope.includes(call) && Number(call.dateAdded) <= upTo,
  };
}

async function callsIn(scope: CallScope, account: string): Promise<CallInChat[]> {
  return (await readCalls(account)).filter(({ call }) => scope.includes(call));
}

async function refreshChats(removed: readonly CallInChat[], account: string): Promise<void> {
  if (removed.length === 0) return;
  const removedIds = new Set(removed.map(({ call }) => call.dateAdded));
  for (const chatId of new Set(removed.map(({ conversationId }) => conversationId))) {
    const preview = getLastMessageForChatInPreferences(chatId, account);
    if (preview && removedIds.has(preview.created)) {
      await setLastMessageOnMessageDelete(chatId, account);
    }
    await getConversationsCountbyId(chatId, account);
  }
}

/** Writes before its first wait, so that it can share a commit. */
async function removeCalls(
  scope: CallScope,
  calls: readonly CallInChat[],
  account: string,
  ids: readonly string[] = calls.flatMap(({ call }) => call.id || []),
): Promise<void> {
  await writeAll([
    ...ids.map((id) => markerOf(deletedCall(id, account), account)),
    {
      sql: `DELETE FROM callLogs WHERE isLogFor = ? AND ${scope.condition}`,
      params: [account, ...scope.params],
    },
    ...calls.flatMap(({ conversationId, call }) => {
      const row = and(byKey(account, { conversationId, created: call.dateAdded }), CALL);
      return [markersFor(row), removal(row)];
    }),
  ]);
  await refreshChats(calls, account);
}

async function deleteCalls(scope: CallScope, account: string): Promise<void> {
  await removeCalls(scope, await callsIn(scope, account), account);
}

const scopeOf = (kind?: string | null) => (kind === "missed_calls" ? MISSED_CALLS : ALL_CALLS);

export function deleteAllCallLogs(
  kind?: string | null,
  userNumber = currentAccount(),
  upTo?: number,
): Promise<void> {
  return deleteCalls(madeUpTo(scopeOf(kind), upTo), userNumber);
}

/** Finds all calls, or the missed ones. `remove` can share a commit with the events that tell of it. */
export async function deletionOfAllCalls(kind: string | undefined, account: string) {
  const scope = scopeOf(kind);
  const calls = await callsIn(scope, account);
  return {
    calls: calls.map(({ call }) => call),
    remove: () => removeCalls(scope, calls, account),
  };
}

/** Finds the calls. What it gives deletes them, and can share a commit with the event that tells of it. */
export async function deletionOfCalls(ids: readonly string[]): Promise<() => Promise<void>> {
  const account = currentAccount();
  const named = new Set(ids);
  const { sql: condition, params } = oneOf("id", ids);
  const scope: CallScope = { condition, params, includes: ({ id }) => named.has(id) };
  const calls = await callsIn(scope, account);
  return () => removeCalls(scope, calls, account, ids);
}

export async function deleteCallLog(...ids: string[]): Promise<void> {
  const named = ids.filter(Boolean);
  if (named.length > 0) await (await deletionOfCalls(named))();
}

/** For after a restore: a call may have been deleted here, or on another device, before the backup brought it. */
export async function deleteMarkedCalls(account: string): Promise<void> {
  const nameOf = (id: string) => deletedCall(id, account).created;
  const marks = `SELECT messageId FROM erasedMessages WHERE erasedFor = ? AND chatId = '' AND author = ?`;
  const rows = await readRows<{ messageId: string }>(marks, [account, account]);
  if (rows.length === 0) return;
  const marked = new Set(rows.map(({ messageId }) => messageId));
  const scope: CallScope = {
    condition: `? || id IN (${marks})`,
    params: [nameOf(""), account, account],
    includes: ({ id }) => marked.has(nameOf(id)),
  };
  await deleteCalls(scope, account);
}

export function deleteCalllogsByNumber(
  number: string,
  account = currentAccount(),
  upTo?: number,
): Promise<void> {
  return deleteCalls(madeUpTo(callsWith(number), upTo), account);
}

async function callIdsIn(scope: CallScope, account: string): Promise<string[]> {
  const rows = await readRows<{ id: string | null }>(
    `SELECT id FROM callLogs WHERE isLogFor = ? AND ${scope.condition}`,
    [account, ...scope.params],
  );
  const calls = (await callsIn(scope, account)).map(({ call }) => call);
  return [...new Set([...rows, ...calls].flatMap(({ id }) => id || []))];
}

/** The ids of the calls with one person, by which the server deletes its own records. */
export function getTerminatedUserCallLogIds(number: string, upTo?: number): Promise<string[]> {
  const ids = callIdsIn(madeUpTo(callsWith(number), upTo), currentAccount());
  return tolerate("Reading the calls with somebody", ids, []);
}
