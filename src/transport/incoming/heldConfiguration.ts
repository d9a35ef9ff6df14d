/**
 * Which configuration of the server's the app has taken over since it started. Each start asks for all of it
 * once, since some of it lives in the memory alone.
 */
const NONE = { account: "", digest: "" };
let held = NONE;

/** To be asked as the account connects. Some of it is meant for one account alone, and what follows may replace it. */
export function heldConfiguration(account: string): string {
  if (held.account !== account) held = NONE;
  return held.digest;
}

export function holdConfiguration(account: string, digest = ""): void {
  held = { account, digest };
}

export function forgetConfiguration(): void {
  held = NONE;
}
