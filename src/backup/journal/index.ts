export {
  type BackupJournalLine,
  clearPendingChanges,
  countJournalLines,
  getPendingChangesFilePath,
  readPendingChangesFromFile,
} from "./file";
export { savePendingChange } from "./hook";
export {
  type PendingChangesUploader,
  setFullBackupRequester,
  setPendingChangesUploader,
  uploadPendingChangesNow,
} from "./upload";
