/*
 * Gathers the call operations into one object, in which `deleteTerminatedUserCallLogs` is a second
 * name for `deleteCalllogsByNumber`.
 */
import { getAllCallMessages } from "../messages/callMessages";
import * as deletes from "./delete";
import * as list from "./list";
import * as write from "./write";

export const callLogOperations = {
  ...deletes,
  ...list,
  ...write,
  deleteTerminatedUserCallLogs: deletes.deleteCalllogsByNumber,
  getAllCallMessages,
};
