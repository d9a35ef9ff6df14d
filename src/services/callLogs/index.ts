import { addCallLog, deleteCallLogsOnTerminate } from "./logs";
import { processStoredCallLogs } from "./processStored";
import { removeStoredCallLogs, resolveStoredCallLogFriendId } from "./storedCalls";

export const callLogOperations = {
  addCallLog,
  deleteCallLogsOnTerminate,
  processStoredCallLogs,
  removeStoredCallLogs,
  resolveStoredCallLogFriendId,
};
