import { currentUserNumber } from "@/core/account";
import { prefs } from "@/core/prefs";

/** The account that an operation works on; the empty text without one. Take it once, at the start. */
export const backupAccount = (account?: string): string =>
  account || currentUserNumber() || prefs.currentUser.get();

/** A linked device shares the phone's history, and leaves backing it up and restoring it to the phone. */
export const isLeftToPhone = (account: string): boolean => prefs.IS_LINKED_DEVICE.of(account).get();

/** Whether somebody else has signed in since. A run without anybody signed in is not switched away. */
export function accountSwitchedAway(account: string): boolean {
  const current = currentUserNumber();
  return current !== "" && current !== account;
}
