/** What the screens know of the backups, uploads and restores that run. */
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

export interface MediaUploadProgress {
  active: boolean;
  /** Files that are settled. */
  current: number;
  total: number;
  quon: string;
}

export type BackupRunPhase =
  "preparing" | "database" | "uploading" | "media" | "finishing" | "done";

export interface BackupRunStep {
  phase: BackupRunPhase;
  current: number;
  total: number;
}

export interface BackupRunProgress extends BackupRunStep {
  active: boolean;
  quon: string;
}

export interface RestoreOffer {
  /** Where the sign-in goes on once the person has decided. */
  routeName: string;
}

interface BackupState {
  runProgress: BackupRunProgress;
  /** What the gate shows over the screens. */
  restoreOffer: RestoreOffer | null;
  /** The account whose offer was put off for so long that its person is reminded. */
  restoreForgottenBy: string;
  mediaUpload: MediaUploadProgress;
  mediaRestore: MediaRestoreProgress;
  /** Whose space on the server an upload has found used up since the last run began. */
  serverFullFor: string;
  /** Where backups go since a switch was completed after its page had closed. */
  destination: "cloud" | "vemmo" | "none" | null;
  /** A restore from the companion app is awaited. */
  awaitingVemmoRestore: boolean;
  backupNoForegroundRun: boolean;
  /** Keeps the wrapped keys on this phone, so that no other can ever open the backup. */
  backupKeysUseStub: boolean;
}

export const backupState = createRecordStore<BackupState>({
  runProgress: { active: false, phase: "preparing", current: 0, total: 0, quon: "" },
  restoreOffer: null,
  restoreForgottenBy: "",
  mediaUpload: { active: false, current: 0, total: 0, quon: "" },
  mediaRestore: { active: false, current: 0, total: 0, failed: 0, quon: "" },
  serverFullFor: "",
  destination: null,
  awaitingVemmoRestore: false,
  backupNoForegroundRun: false,
  backupKeysUseStub: false,
});

export function announceMediaRestore(mediaRestore: MediaRestoreProgress): void {
  backupState.set({ mediaRestore });
}

/** Work whose account isn't named counts as everybody's. */
export const isProgressOf = (
  { active, quon }: Pick<BackupRunProgress, "active" | "quon">,
  userNumber: string,
): boolean => active && (quon === "" || quon === userNumber);

export const shouldShowMediaRestore = (
  progress: MediaRestoreProgress,
  userNumber: string,
): boolean => isProgressOf(progress, userNumber) && progress.total > 0;
