/*
 * Stands in where the companion app can't be reached: the questions and requests resolve with a
 * negative answer and don't reject, so callers need no special case.
 */
import type { CompanionApp, CompanionReply } from "../backupTypes";

const notInstalled = async (): Promise<CompanionReply> => ({
  status: "failed",
  data: "not_installed",
});

/** What a phone answers that can't reach the companion app. */
export const noCompanion: CompanionApp = {
  isInstalled: async () => false,
  announceBackupMirror: async () => "not_installed",
  openVemmoApp: notInstalled,
  requestBackupFromVemmo: notInstalled,
  requestVemmoQuonCheck: notInstalled,
  requestVemmoDelete: notInstalled,
  importRestoreFromIntent: notInstalled,
};
