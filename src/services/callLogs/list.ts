/*
 * Reads the calls of the selected tab from the database and puts them in the store, with the main
 * spinner unless a quiet load is asked for.
 */
import { isConcealing } from "@/core/appLock";
import { watchAccount } from "@/core/async/lateReplies";
import { appStore, ECallLogsType, setCallLogs } from "@/core/store";
import { dbService } from "@/db";
import type { CallLogRecord } from "@/wire/records/callLog";
import { withMainSpinner } from "../device/spinner";

async function loadSelectedCallLogs(): Promise<CallLogRecord[]> {
  const isSameAccount = watchAccount();
  const isMissedTab = appStore.getState().callLogs.selectedTab === ECallLogsType.MISSED_CALLS;
  const logs = await (isMissedTab ? dbService.getAllMissedCalls() : dbService.getAllCallLogs());
  // The account may have changed, or the app may have begun to conceal, during the read. The store
  // then stays untouched and the caller gets an empty list.
  if (!isSameAccount() || isConcealing()) return [];
  appStore.dispatch(setCallLogs(logs));
  return logs;
}

/** Loads the calls of the selected tab into the store. */
export function getInitialCallLogs(quiet = false): Promise<CallLogRecord[]> {
  return quiet ? loadSelectedCallLogs() : withMainSpinner(loadSelectedCallLogs);
}
