/** Ends what would store or bring back an account's history, once its backup is to go. */
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { textFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";

const purges = new Map<string, AbortController>();

/** Aborted by the account's next purge. Take it when the work begins. */
export function untilPurged(account: string): AbortSignal {
  const purge = purges.get(account) ?? new AbortController();
  purges.set(account, purge);
  return purge.signal;
}

export function endForPurge(account: string): void {
  purges.get(account)?.abort();
  purges.delete(account);
}

/** Whether something of the account's on the server is still to go. Until then nothing may join it. */
export const isPurgeOwed = (account: string): boolean =>
  backupPrefs.pendingPurges.get().some((entry) => textFrom(recordFrom(entry).quon) === account);
