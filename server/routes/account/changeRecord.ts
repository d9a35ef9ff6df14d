import { isDeepStrictEqual } from "node:util";
import { settingsWith } from "@/wire/settingViews";
import type { Context } from "../../context";
import type { UserCaller } from "../../http/router";
import { requireSameStanding } from "../../security/sessions";
import type { Store } from "../../store";
import { recoveryMeans } from "../../views/account";

/**
 * Profile fields that the account's other devices needn't hear of: they belong to one device, never
 * show, or show with something else.
 */
const UNSHARED = new Set<string>([
  ...settingsWith("ofDevice"),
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
 * Changes settings that the account's other devices show too, and has them ask for the new ones.
 * Every start of the app sends some unchanged settings, which are no news. A new PIN or password
 * needs no word: it ends the devices' tokens, and they ask at the connection that follows.
 */
export function changeRecord(
  { store, events }: Context,
  caller: UserCaller,
  change: () => void,
): void {
  requireSameStanding(store, caller);
  const { account } = caller;
  const before = sharedRecord(store, account);
  change();
  const isNews = !isDeepStrictEqual(sharedRecord(store, account), before);
  if (isNews) events.emit("recordChanged", caller);
}
