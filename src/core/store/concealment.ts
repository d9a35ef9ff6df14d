import { isAction, type Middleware } from "@reduxjs/toolkit";
import { isConcealing } from "../appLock";
import * as actions from "./actions";

/** Empties each list and count that tells of an account's friends, chats and calls. */
export const EMPTY_ACCOUNT_CONTENT = [
  actions.updateContacts([]),
  actions.setCallLogs([]),
  actions.setFilteredLogs([]),
  actions.updateCallLogsCount({ count: 0 }),
  actions.updateUnreadChatCount(0),
  actions.updateSpamCount(0),
] as const;

/** Messages go on arriving while concealing, and no screen should have to remember that. */
export const keepEmptyWhileConcealing: Middleware = () => (next) => (action) => {
  if (!isConcealing() || !isAction(action)) return next(action);
  if (actions.addCallLog.match(action)) return action;
  return next(EMPTY_ACCOUNT_CONTENT.find(({ type }) => type === action.type) ?? action);
};
