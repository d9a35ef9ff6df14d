/** The purges that haven't succeeded yet. They are tried again at growing intervals. */
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { getAccurateTime } from "@/core/time/clock";
import { numberFrom, textFrom } from "@/wire/fields";
import { isOn, isRecord } from "@/wire/json";
import { qlog } from "../log";
import { isBackupEnabled } from "../settings";
import { RestoreOfferStore } from "./offerStore";
import { endForPurge } from "./untilPurged";

export const MOST_ATTEMPTS = 6;
const FIRST_PAUSE_MS = 5 * 60_000;
const LONGEST_PAUSE_MS = 6 * 60 * 60_000;

export interface Purge {
  quon: string;
  /** Empty while this phone doesn't know of any. */
  folder: string;
  keepSettings: boolean;
  reEnable: boolean;
  attempts: number;
  /** When the backup was given up. What another phone has stored later stays. */
  at: number;
  /** For a self-destruct: the moment from which it was due. */
  dueFrom: number;
}

export interface PendingPurge extends Purge {
  nextAt: number;
}

export const readPending = (): PendingPurge[] =>
  backupPrefs.pendingPurges
    .get()
    .filter(isRecord)
    .map((entry) => ({
      quon: textFrom(entry.quon),
      folder: textFrom(entry.folder),
      keepSettings: isOn(entry.keepSettings),
      reEnable: entry.reEnable !== false,
      attempts: numberFrom(entry.attempts),
      at: numberFrom(entry.at),
      dueFrom: numberFrom(entry.dueFrom),
      nextAt: numberFrom(entry.nextAt),
    }));

export const pendingPurgeOf = (account: string) =>
  readPending().find(({ quon }) => quon === account);

/** Whether something of the account's on the server is still to go. Until then nothing may join it. */
export const isPurgeOwed = (account: string): boolean => pendingPurgeOf(account) !== undefined;

const othersThan = (account: string) => readPending().filter(({ quon }) => quon !== account);

/** What hasn't been tried yet waits for its permission alone. */
export async function putOff(purge: Purge): Promise<void> {
  const { attempts } = purge;
  const pause = attempts && Math.min(LONGEST_PAUSE_MS, FIRST_PAUSE_MS * 2 ** (attempts - 1));
  await backupPrefs.pendingPurges.save([
    ...othersThan(purge.quon),
    { ...purge, nextAt: getAccurateTime() + pause },
  ]);
}

/**
 * For what has only been asked for, and begins in this run or a later one. What another phone had stored by then goes as
 * well. A backup or a restore that is under way ends at once: it has the chats half erased.
 */
export function notePurge(quon: string, upTo: number): Promise<void> {
  endForPurge(quon);
  const at = Math.max(upTo, backupPrefs.othersBackupAt.of(quon).get());
  const purge = { quon, keepSettings: true, reEnable: isBackupEnabled(quon), at };
  return backupPrefs.pendingPurges.save([...othersThan(quon), purge]);
}

/** For that of a reverse PIN. By the clock that has dated it until now, it might also have to wait for days. */
export function datePurge(account: string, at: number): void {
  const pending = pendingPurgeOf(account);
  if (!pending || pending.dueFrom) return;
  backupPrefs.pendingPurges.set([...othersThan(account), { ...pending, at, nextAt: at }]);
}

export function cancelPendingPurge(account: string, reason: string): void {
  if (!isPurgeOwed(account)) return;
  qlog("purge: CANCELLED for", account, "—", reason);
  backupPrefs.pendingPurges.set(othersThan(account));
}

/**
 * For what was begun with a former PIN, or by a reverse PIN that the server refuses. What this phone has lost by it is
 * offered from the backup, where that was on. Says whether there was any.
 */
export function callOffPurge(account: string): boolean {
  const pending = pendingPurgeOf(account);
  // A self-destruct is nobody's doing, and the server knows whether it was due.
  if (!pending || pending.dueFrom) return false;
  cancelPendingPurge(account, "whoever has asked for it may not");
  if (pending.reEnable) RestoreOfferStore.remember({ routeName: "messages" }, account);
  return true;
}
