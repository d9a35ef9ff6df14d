/** The purges that haven't succeeded yet. They are tried again at growing intervals. */
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { getAccurateTime } from "@/core/time/clock";
import { numberFrom, textFrom } from "@/wire/fields";
import { isOn, isRecord } from "@/wire/json";
import { qlog } from "../log";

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

export async function putOff(purge: Purge): Promise<void> {
  const pause = Math.min(LONGEST_PAUSE_MS, FIRST_PAUSE_MS * 2 ** (purge.attempts - 1));
  await backupPrefs.pendingPurges.save([
    ...othersThan(purge.quon),
    { ...purge, nextAt: getAccurateTime() + pause },
  ]);
}

/** Whether there was one. */
export function cancelPendingPurge(account: string, reason: string): boolean {
  const others = othersThan(account);
  if (others.length === readPending().length) return false;
  qlog("purge: CANCELLED for", account, "—", reason);
  backupPrefs.pendingPurges.set(others);
  return true;
}
