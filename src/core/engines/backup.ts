import type { SqlParam } from "@/device";
import { createEngineSlot } from "./slot";

/** What the rest of the app asks of the backup engine. */
export interface BackupEngine {
  /** Takes up an unfinished restore or change of destination, and backs up if that is due. */
  catchUp(trigger: "app-start" | "app-active"): Promise<void>;
  /**
   * The account is about to leave this phone. Resolves once the backup has what is new here, or can't get it, with
   * whether it has all.
   */
  backUpBeforeMove(): Promise<boolean>;
  /** The change journal. It is told of each statement that a restored message would lack. */
  savePendingChange(sql: string, params: readonly SqlParam[]): Promise<void>;
  uploadPendingChangesNow(account: string, reason: string): Promise<unknown>;
  /** Stores what was erased or edited a moment ago, for the next phone. */
  uploadAsAppIsLeft(account: string): Promise<unknown>;
  /** Stops the upload of an account's media. */
  stopBackupMediaQueue(account: string): Promise<void>;
  /** Destroys an account's backup, now or as soon as the server can be reached. */
  purgeBackupForAccount(
    account: string,
    reason: string,
    options: {
      keepSettings: boolean;
      sparesOthers?: boolean | undefined;
      dueFrom?: number | undefined;
    },
  ): Promise<unknown>;
  /**
   * Removes the files that lie here for the backup of an account that leaves this device. The
   * backup itself stays.
   */
  forgetOnPhone(account: string): Promise<void>;
  /**
   * Call it after a change of PIN, from which the backup's keys are derived. With the former one, where it has just been
   * typed, a device without the backup's key sees to it, too.
   */
  onPinChanged(formerPin?: string): void;
  /** Asked at the end of a sign-in: whether the person has to decide about a stored backup first. */
  stopsForRestore(): Promise<boolean>;
  /** For a link that names the folder of a backup. The person is asked first. */
  offerRestoreFrom(folder: string): Promise<void>;
}

export const backupEngine = createEngineSlot<BackupEngine>("backup");
