/*
 * Gathers the clean-ups, the table counts and the recovery of messages into one object.
 */
import { recoverMessagesIfNeeded, recoverWithCoalesce } from "./recovery";
import {
  cleanupCurrentUserPreferences,
  getDatabaseCounts,
  getTableStatistics,
  runSingleAccountCleanup,
} from "./uncalled";

export const cleanupOperations = {
  cleanupCurrentUserPreferences,
  getDatabaseCounts,
  getTableStatistics,
  recoverMessagesIfNeeded,
  recoverWithCoalesce,
  runSingleAccountCleanup,
};
