import type { SqlParam } from "@/device";
import { createEngineSlot } from "./slot";

/** What the rest of the app asks of the backup engine. */
export interface BackupEngine {
  /** Takes up an unfinished restore or change of destination, and backs up if that is due. */
  catchUp(trigger: "app-start" | "app-active"): Promise<void>;
  /** The change journal. It is told of every statement that succeeded. */
  savePendingChange(mode: string, sql: string, params: readonly SqlParam[]): Promise<void>;
  uploadPendingChangesNow(account: string, reason: string): Promise<unknown>;
  /** Stops the upload of an account's media. */
  stopBackupMediaQueue(account: string): Promise<void>;
  /** The backup's keys are derived from the PIN. */
  onPinChanged(): void;
  isAwaitingVemmoRestore(): boolean;
  restoreFromVemmoFolder(folder: string): Promise<unknown>;
}

export const backupEngine = createEngineSlot<BackupEngine>("backup");
