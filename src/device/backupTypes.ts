import type { ObjectCredentials } from "@/wire/objects";
import type { Unsubscribe } from "./shared/listeners";

/** An object of a backup, or with a prefix for a key several of them. */
export interface ObjectPlace extends ObjectCredentials {
  /** The address of the server that keeps the objects. */
  server: string;
  key: string;
}

/** "timed out" stands for half a minute without a byte, and "stopped" for the caller's own signal. */
export type ObjectFailure =
  | "access denied"
  /** The account's space on the server is used up. */
  | "quota"
  | "too large"
  | "no connection"
  /** The one to be sent isn't there. */
  | "no file"
  | "timed out"
  | "stopped"
  /** On this phone. */
  | "disk full"
  /** The server answered with something else. */
  | `status ${number}`;

export type ObjectReply<Data = undefined> =
  { status: "ok"; data: Data } | { status: "missing" } | { status: "failed"; data: ObjectFailure };

/** The files of a backup on their way. They are streamed, and a failure is an answer. */
export interface BackupFiles {
  /** The server stores nothing until all has arrived, so an upload that was stopped replaces nothing. */
  uploadBackupFile(path: string, to: ObjectPlace, signal: AbortSignal): Promise<ObjectReply>;
  /** Answers with the path. After a failure there is no file. */
  downloadBackupFile(
    from: ObjectPlace,
    path: string,
    signal: AbortSignal,
  ): Promise<ObjectReply<string>>;
  /** A missing object is deleted already. */
  deleteBackupObject(place: ObjectPlace, signal: AbortSignal): Promise<ObjectReply>;
  /** The keys that begin with the place's. */
  listBackupObjects(place: ObjectPlace, signal: AbortSignal): Promise<ObjectReply<string[]>>;
  /**
   * Makes a container of one file, under 64 hex digits, that opens with nothing but them. A full
   * disk rejects with a "QuotaExceededError", and whatever fails leaves no file.
   */
  encryptBackupMediaFile(job: ContainerJob, signal: AbortSignal): Promise<void>;
  /**
   * Rejects with the `TransferError` "unreadable" for a damaged container, and with "otherKey" for
   * one that was made with another key.
   */
  decryptBackupMediaFile(job: ContainerJob, signal: AbortSignal): Promise<void>;
}

export interface ContainerJob {
  key: string;
  from: string;
  to: string;
  /** For a container that is being made: how much of the file is encrypted at once. */
  chunkBytes?: number;
}

/** Wakes the backup now and then, for the accounts that want it. No browser does so while the app is closed. */
export interface BackupScheduler {
  startBackupScheduler(user: string): void;
  stopBackupScheduler(user: string): void;
  onWake(listener: (user: string) => void): Unsubscribe;
}

export type CompanionReply = { status: "ok" } | { status: "failed"; data: string };

/** The companion app on the same phone, which takes copies of backups. No browser can reach it. */
export interface CompanionApp {
  isInstalled(): Promise<boolean>;
  announceBackupMirror(
    user: string,
    folder: string,
    updatedAt: number,
    revision: number,
  ): Promise<"ok" | "not_installed" | "missing" | "not_shareable">;
  openVemmoApp(user: string, exportFolder: string, payload: string): Promise<CompanionReply>;
  requestBackupFromVemmo(user: string): Promise<CompanionReply>;
  requestVemmoQuonCheck(user: string): Promise<CompanionReply>;
  requestVemmoDelete(user: string): Promise<CompanionReply>;
  /** "ok" once the backup that the companion app has sent lies in the folder. */
  importRestoreFromIntent(stagingFolder: string): Promise<CompanionReply>;
}
