import { isDeepStrictEqual } from "node:util";
import type { Context } from "../../context";
import type { Store } from "../../store";
import type { DeviceRef } from "../../store/devices";
import { recoveryMeans } from "../../views/account";

/** Of the profile, what each device has for itself, never shows, or shows with something else. */
const UNSHARED = new Set([
  "language",
  "appVersion",
  "deviceModel",
  "callingMedium",
  "badge",
  "messageNotificationSound",
  "missedCalls",
  "isDecoyMode",
  "protectionsSetAt",
]);

function sharedRecord(store: Store, number: string) {
  const account = store.accounts.get(number);
  const settings = Object.entries(account.profile).filter(([name]) => !UNSHARED.has(name));
  const { loginId } = account;
  return { ...Object.fromEntries(settings), ...recoveryMeans(store, account), loginId };
}

/**
 * For what the account's other devices show too: they ask for it, if `change` has brought any news.
 * Every start sends some of it again, which is none. A new PIN or password needs no word: it ends
 * their tokens, and they ask at the connection that follows.
 */
export function changeRecord(
  { store, events }: Context,
  device: DeviceRef,
  change: () => void,
): void {
  const { account } = device;
  const before = sharedRecord(store, account);
  change();
  const isNews = !isDeepStrictEqual(sharedRecord(store, account), before);
  if (isNews) events.emit("recordChanged", device);
}
