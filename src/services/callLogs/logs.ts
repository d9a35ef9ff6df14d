import { currentUserNumber, requireCurrentUser } from "@/core/account";
import { appStore, setCallLogs } from "@/core/store";
import { dbService } from "@/db";
import { deleteTerminatedCallLogsFromServer, refreshCallLogs } from "@/messaging/chats/callHistory";
import type { CallLogInput } from "@/wire/records/callLog";

/** Stores a finished call as unseen. A call that is logged again replaces its entry. */
export async function addCallLog(log: CallLogInput, account = requireCurrentUser()): Promise<void> {
  await dbService.addCallLog({ ...log, isLogFor: account, isLogSeen: false });
  await refreshCallLogs();
}

/** Deletes the calls with somebody here, and has the server forget them. */
export async function deleteCallLogsOnTerminate(userNumber: string, upTo?: number): Promise<void> {
  const account = requireCurrentUser();
  const ids = await dbService.getTerminatedUserCallLogIds(userNumber, upTo);
  // The server is told first, since after a kill nobody here would know of these calls.
  deleteTerminatedCallLogsFromServer(ids);
  await dbService.deleteTerminatedUserCallLogs(userNumber, account, upTo);
  const remaining = await dbService.getAllCallLogs(account);
  if (account !== currentUserNumber()) return;
  appStore.dispatch(setCallLogs(remaining));
  await refreshCallLogs();
}
