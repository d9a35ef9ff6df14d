/** When a backup is due, and which run is under way: one for each account at a time. */

import { backupPrefs } from "@/core/prefs/backupPrefs";
import { getAccurateTime } from "@/core/time/clock";
import { numberFrom, textFrom } from "@/wire/fields";
import { type BackupRunPhase, type BackupRunProgress, backupState } from "../backupState";
import { qlog } from "../log";
import {
  BACKUP_INTERVALS_MS,
  getBackupFrequency,
  isBackupEnabled,
  isVemmoDestination,
} from "../settings";

export type BackupOutcome =
  | "done"
  | "partial"
  | "no-user"
  | "not-enabled"
  | "restore-pending"
  | "busy"
  | "not-due"
  | "no-session"
  | "timed-out"
  | "held"
  | "failed"
  | "account-changed"
  | "nothing-yet"
  | "no-space"
  /** The account's space on the server is used up. */
  | "server-full"
  | "vemmo-missing"
  | "vemmo-account";

export interface BackupRunResult {
  /** Holds for "done" and "partial". */
  ok: boolean;
  outcome: BackupOutcome;
}

/**
 * The due times begin at the moment when backup was switched on. With a slack, a slot begins that much
 * early, and a backup made within it counts for the slot.
 */
export function isBackupDue(account: string, slackMs = 0): boolean {
  if (!isBackupEnabled(account)) return false;
  const interval = BACKUP_INTERVALS_MS[getBackupFrequency(account)];
  const last = backupPrefs.lastSuccessAt.of(account).get();
  const now = getAccurateTime();
  // There was no backup yet, or its time comes from a clock that has been set back since.
  if (last === 0 || last > now) return true;
  // What was here before a restore isn't in the backup that came back.
  if (last < backupPrefs.restoredAt.of(account).get()) return true;
  // Nothing was stored here since the account came back, or was restored. The companion app's copies have no state.
  if (!isVemmoDestination(account) && !backupPrefs.lastState.of(account).isStored()) return true;
  const slack = Math.min(Math.max(slackMs, 0), interval / 2);
  const start = backupPrefs.enabledAt.of(account).get();
  if (start === 0 || start > now) return now - last >= interval - slack;
  const slots = Math.floor((now - start + slack) / interval);
  return last < start + slots * interval - slack;
}

let runningFor: string | undefined;
/** What is written later isn't in the snapshot of the run that is under way. */
let takesInUpTo = 0;

/** The phone has the app open once at a time, so no other app can be backing up. */
export const isRunInProgress = (): boolean => runningFor !== undefined;

export function beginRun(account: string): boolean {
  if (!account || isRunInProgress()) return false;
  runningFor = account;
  takesInUpTo = Number.POSITIVE_INFINITY;
  return true;
}

/** Whether a message that was written then may be in the snapshot that is just being made or stored. */
export const mayBeTakenIn = (writtenAt: number): boolean =>
  isRunInProgress() && writtenAt <= takesInUpTo;

export function endRun(account: string): void {
  backupPrefs.runState.of(account).remove();
  runningFor = undefined;
}

interface RunRecord {
  phase: string;
  startedAt: number;
  source: string;
}

function readRecord(account: string): RunRecord | undefined {
  const stored = backupPrefs.runState.of(account).get();
  if (!stored) return undefined;
  const { phase, startedAt, source } = stored;
  return {
    phase: textFrom(phase),
    startedAt: numberFrom(startedAt),
    source: textFrom(source),
  };
}

/** A killed run leaves its record behind, which then tells of it. */
export function setRunPhase(account: string, phase: BackupRunPhase, source?: string): void {
  if (phase === "uploading") takesInUpTo = getAccurateTime();
  const { startedAt = getAccurateTime(), source: known = "unknown" } = readRecord(account) ?? {};
  backupPrefs.runState.of(account).set({ phase, startedAt, source: source ?? known });
}

/** Counts a run that was killed, and gives what is known of it. */
export function reconcileInterruptedRun(account: string): RunRecord | undefined {
  const record = isRunInProgress() ? undefined : readRecord(account);
  if (!record) return undefined;
  const failures = backupPrefs.runFailures.of(account);
  failures.set(failures.get() + 1);
  backupPrefs.runState.of(account).remove();
  return record;
}

export const publishRunProgress = (runProgress: BackupRunProgress): void =>
  backupState.set({ runProgress });

/** For the debug log. */
export function logBackupState(tag: string, account: string): void {
  const { enabled, frequency, enabledAt, includeMedia, mediaNetwork, ...rest } = backupPrefs;
  qlog(`state(${tag})`, {
    enabled: enabled.of(account).get(),
    frequency: frequency.of(account).get(),
    enabledAt: enabledAt.of(account).get(),
    includeMedia: includeMedia.of(account).get(),
    mediaNetwork: mediaNetwork.of(account).get(),
    lastRowCount: rest.lastRowCount.of(account).get(),
    lastSuccessAt: rest.lastSuccessAt.of(account).get(),
    shrankSeenAt: rest.shrankSeenAt.of(account).get(),
  });
}
