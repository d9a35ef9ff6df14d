import { cleanupCurrentUserPreferences } from "./ownPreferences";
import { recoverMessagesIfNeeded, recoverWithCoalesce } from "./recovery";
import { runSingleAccountCleanup } from "./singleAccount";
import { getDatabaseCounts, getTableStatistics } from "./statistics";

export const cleanupOperations = {
  cleanupCurrentUserPreferences,
  getDatabaseCounts,
  getTableStatistics,
  recoverMessagesIfNeeded,
  recoverWithCoalesce,
  runSingleAccountCleanup,
};
