/**
 * Which of the phone's accounts may be named to whoever looks on. A decoy's empty app is that of a phone with one account, and
 * whoever makes one of his own there would find all others listed beside it.
 */
import { currentUserNumber } from "./account";
import { globalState } from "./globalState";
import { prefs } from "./prefs";

/** The account was opened with its decoy or reverse PIN. */
export function hideOthersThan(account: string): void {
  prefs.SHOWN_EMPTY.of(account).set(true);
  prefs.ACCOUNTS_HIDDEN.set(true);
}

/** For an account that comes to this phone, before any of it is stored. Whoever uses it may know of no other than the emptied one. */
export function noteNewcomer(account: string): void {
  if (prefs.ACCOUNTS_HIDDEN.get()) prefs.CAME_WHILE_HIDDEN.of(account).set(true);
}

/** The account's real PIN was typed. Only that of a newcomer leaves the others hidden: whoever knows it may know no other. */
export function nameOthersTo(account: string): void {
  if (prefs.SHOWN_EMPTY.of(account).get()) prefs.SHOWN_EMPTY.of(account).remove();
  if (prefs.ACCOUNTS_HIDDEN.get() && !prefs.CAME_WHILE_HIDDEN.of(account).get()) {
    prefs.ACCOUNTS_HIDDEN.remove();
  }
}

export function mayBeNamed({ userNumber }: { userNumber: string }): boolean {
  if (userNumber === currentUserNumber()) return true;
  if (globalState.reversPinEnabled) return false;
  const isKnown =
    prefs.SHOWN_EMPTY.of(userNumber).get() || prefs.CAME_WHILE_HIDDEN.of(userNumber).get();
  return isKnown || !prefs.ACCOUNTS_HIDDEN.get();
}
