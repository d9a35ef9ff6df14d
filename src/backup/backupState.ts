import { createRecordStore } from "@/core/createStore";

export interface MediaRestoreProgress {
  active: boolean;
  /** Files done, those that were there already included. */
  current: number;
  total: number;
  failed: number;
  /** Whose restore it is; may be empty. */
  quon: string;
}

interface BackupState {
  mediaRestore: MediaRestoreProgress;
  /** A restore from the companion app is awaited. */
  awaitingVemmoRestore: boolean;
  backupNoForegroundRun: boolean;
}

export const backupState = createRecordStore<BackupState>({
  mediaRestore: { active: false, current: 0, total: 0, failed: 0, quon: "" },
  awaitingVemmoRestore: false,
  backupNoForegroundRun: false,
});

export function announceMediaRestore(mediaRestore: MediaRestoreProgress): void {
  backupState.set({ mediaRestore });
}

export function shouldShowMediaRestore(
  { active, total, quon }: MediaRestoreProgress,
  userNumber: string,
): boolean {
  return active && total > 0 && (quon === "" || quon === userNumber);
}
