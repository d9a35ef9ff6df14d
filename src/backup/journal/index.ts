export {
  clearPendingChanges,
  countJournalLines,
  getPendingChangesFilePath,
} from "./file";
export { savePendingChange } from "./hook";
export {
  setFullBackupRequester,
  setPendingChangesUploader,
  uploadAsAppIsLeft,
  uploadPendingChangesNow,
} from "./upload";
