import { isConcealing } from "@/core/appLock";
import { watchAccount } from "@/core/async/lateReplies";
import { appStore, ECallLogsType, setCallLogs, setLogsSelectedTabs } from "@/core/store";
import { dbService } from "@/db";
import type { CallLogInput, CallLogRecord } from "@/wire/records/callLog";
import { withMainSpinner } from "../device/spinner";

const ENTRY_FIELDS = [
  "callContainIDs",
  "callerName",
  "callerProfileImage",
  "dateAdded",
  "from",
  "id",
  "isAudioCall",
  "receiver",
  "receiverName",
  "status",
  "isLogFor",
  "isLogSeen",
] as const;

/** What is kept of a call that the server reports. */
export function generateLocalCallLog(record: CallLogInput): CallLogInput {
  return Object.fromEntries(ENTRY_FIELDS.map((field) => [field, record[field]]));
}

async function loadSelectedCallLogs(): Promise<CallLogRecord[]> {
  const isSameAccount = watchAccount();
  const isMissedTab = appStore.getState().callLogs.selectedTab === ECallLogsType.MISSED_CALLS;
  const logs = await (isMissedTab ? dbService.getAllMissedCalls() : dbService.getAllCallLogs());
  if (!isSameAccount() || isConcealing()) return [];
  appStore.dispatch(setCallLogs(logs));
  return logs;
}

/** Loads the calls of the selected tab into the store. */
export function getInitialCallLogs(quiet = false): Promise<CallLogRecord[]> {
  return quiet ? loadSelectedCallLogs() : withMainSpinner(loadSelectedCallLogs);
}

export function goToCallLogs(hasMissedCalls: boolean): void {
  if (hasMissedCalls) appStore.dispatch(setLogsSelectedTabs(ECallLogsType.MISSED_CALLS));
}
