/** Ends what would store or bring back an account's history, once its backup is to go. */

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
