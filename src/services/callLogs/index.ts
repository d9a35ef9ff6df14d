/*
 * Gathers the call log functions of this folder into one object, so that callers reach listing,
 * adding, deleting and the processing of stored calls through `callLogOperations`.
 */
import { deleteCalls, deleteEveryCall } from "./deletion";
import * as list from "./list";
import { addCallLog, deleteCallLogsOnTerminate } from "./logs";
import { processStoredCallLogs } from "./processStored";
import { removeStoredCallLogs, resolveStoredCallLogFriendId } from "./storedCalls";

export const callLogOperations = {
  ...list,
  addCallLog,
  deleteCalls,
  deleteEveryCall,
  deleteCallLogsOnTerminate,
  processStoredCallLogs,
  removeStoredCallLogs,
  resolveStoredCallLogFriendId,
};
