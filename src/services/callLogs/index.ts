import { deleteCalls, deleteEveryCall } from "./deletion";
import { addCallLog, deleteCallLogsOnTerminate } from "./logs";
import { processStoredCallLogs } from "./processStored";
import { removeStoredCallLogs, resolveStoredCallLogFriendId } from "./storedCalls";

export const callLogOperations = {
  addCallLog,
  deleteCalls,
  deleteEveryCall,
  deleteCallLogsOnTerminate,
  processStoredCallLogs,
  removeStoredCallLogs,
  resolveStoredCallLogFriendId,
};
