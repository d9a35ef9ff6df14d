import { apiService } from "@/api";
import { isRefused } from "@/api/errors";
import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { logFailure } from "@/core/debugLog";
import { appStore, removeMissedCallLogs, setCallLogs } from "@/core/store";
import { dbService, dbStorage } from "@/db";
import { deleteTerminatedCallLogsFromServer, refreshCallLogs } from "@/messaging/chats/callHistory";
import { createChatID } from "@/messaging/friends/lookup";
import { assertSignedIn } from "@/messaging/friends/store";
import {
  commitAndSync,
  MOST_CALLS,
  tellerOfDeletedCalls,
  timesOfCalls,
} from "@/messaging/telling/ownDevices";
import { commitAndTell, socketService } from "@/transport";
import type { CallLogRecord } from "@/wire/records/callLog";

const otherOf = ({ caller, receiver }: CallLogRecord) =>
  caller === currentUserNumber() ? receiver : caller;

/** The server and the other devices are told in the same commit. */
async function deleteAndTell(calls: readonly CallLogRecord[]): Promise<void> {
  const ids = calls.flatMap(({ id }) => id || []);
  const deleteNamed = await dbService.deletionOfCalls(ids);
  // A call without an id is known by its message alone.
  const nameless = calls
    .filter(({ id }) => !id)
    .map((call) => ({ conversationId: createChatID(otherOf(call)), created: call.dateAdded }));
  const createds = timesOfCalls(calls.map(({ dateAdded }) => dateAdded));
  await commitAndSync(
    () => Promise.all([deleteNamed(), ...nameless.map(dbService.deleteCallLogMsgFromChat)]),
    { type: "deleteCallLogs", createds, ids },
    () => deleteTerminatedCallLogsFromServer(ids),
  );
  for (const { conversationId } of nameless) {
    await dbService.setLastMessageOnMessageDelete(conversationId);
  }
}

/** From the list, the chats, the server and the account's other devices. */
export async function deleteCalls(calls: readonly CallLogRecord[]): Promise<void> {
  for (let at = 0; at < calls.length; at += MOST_CALLS) {
    await deleteAndTell(calls.slice(at, at + MOST_CALLS));
  }
  await refreshCallLogs();
}

export interface DeleteLogsOptions {
  /** "missed_calls" deletes only those. */
  selectedTab?: string;
  /** The account is being deleted: its calls go from this device whatever the server says. */
  isAccountClosed?: boolean;
}

/** Deletes on the server, then here. Rejects, and deletes nothing, when the server doesn't answer. */
export async function deleteAllLogs({
  selectedTab,
  isAccountClosed,
}: DeleteLogsOptions = {}): Promise<void> {
  const account = requireCurrentUser();
  const isMissedOnly = selectedTab === "missed_calls";
  const { calls, remove } = await dbService.deletionOfAllCalls(selectedTab, account);
  const tellOthers = isAccountClosed ? () => {} : await tellerOfDeletedCalls(calls, selectedTab);
  assertSignedIn(account);
  try {
    if (isMissedOnly) await socketService.askServer("deleteMissedCalls", {});
    else await apiService.deleteMyCallLogs();
  } catch (error) {
    if (!isAccountClosed && !isRefused(error)) throw error;
    logFailure("Deleting the server's call records", error);
  }

  await commitAndTell(remove, tellOthers);
  if (currentUserNumber() !== account) return;
  appStore.dispatch(isMissedOnly ? removeMissedCallLogs() : setCallLogs([]));
  await dbStorage.deleteDBStorage("callLogs");
}

/** Also those that are too old for the list. Rejects, with all still there, when the server can't be reached. */
export async function deleteEveryCall({ isMissedOnly }: { isMissedOnly: boolean }): Promise<void> {
  await deleteAllLogs(isMissedOnly ? { selectedTab: "missed_calls" } : {});
  await refreshCallLogs();
}
