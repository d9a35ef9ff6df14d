import { accountOperations } from "./accounts";
import { callLogOperations } from "./callLogs";
import { cleanupOperations } from "./cleanup";
import { conversationOperations } from "./conversations";
import { clearVariables } from "./engine/account";
import { giveUpCopy } from "./engine/copies";
import { ExecuteQuery, inOneCommit } from "./engine/execute";
import {
  backupDatabase,
  deleteDatabase,
  getSelectedDbMode,
  initDb,
  proceedDatabaseBackup,
  setDbJournalMode,
} from "./engine/lifecycle";
import { friendOperations } from "./friends";
import * as groupCategories from "./groupCategories";
import { groupOperations } from "./groups";
import { messageOperations } from "./messages";
import * as pendingEvents from "./pendingEvents";
import { reactionOperations } from "./reactions";
import { restoreOperations } from "./restore";
import { screenshotOperations } from "./screenshots";
import { settingOperations } from "./settings";
import { stickerOperations } from "./stickers";
import * as uncalled from "./uncalled";
import { queueUnconfirmed } from "./unconfirmed";

export { DBJOURNALMODES } from "./engine/lifecycle";
export { dbStorage } from "./settings/dbStorage";

/** Everything that the floors above read from and write to the database. */
export const dbService = {
  initDb,
  ExecuteQuery,
  inOneCommit,
  backupDatabase,
  proceedDatabaseBackup,
  getSelectedDbMode,
  setDbJournalMode,
  deleteDatabase,
  giveUpCopy,
  clearVariables,
  ...accountOperations,
  ...friendOperations,
  ...settingOperations,
  ...pendingEvents,
  ...messageOperations,
  queueUnconfirmed,
  ...reactionOperations,
  ...groupOperations,
  ...restoreOperations,
  ...conversationOperations,
  ...callLogOperations,
  ...screenshotOperations,
  ...stickerOperations,
  ...groupCategories,
  ...cleanupOperations,
  ...uncalled,
};
