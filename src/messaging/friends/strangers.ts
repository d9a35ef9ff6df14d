import { currentUserNumber } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import { isSpecialNumber } from "@/core/helpers/people";
import { isSocketConnected } from "@/core/state/socket";
import { dbService } from "@/db";
import { getFriendFromServer, unhurried } from "./lookup";
import { assertSignedIn } from "./store";

const askedFor = new Set<string>();

/**
 * People who share only a group with the account don't tell it of a new name or new settings. So
 * they are looked up as they are shown, once in each run.
 */
export function refreshStranger(userNumber: string): void {
  const account = currentUserNumber();
  const name = `${account}:${userNumber}`;
  if (askedFor.has(name) || !isSocketConnected() || isSpecialNumber(userNumber)) return;
  const known = dbService.getFriendInPreferences(userNumber, account);
  if (!known || known.isInMyContacts) return;
  askedFor.add(name);
  const refreshing = unhurried(async () => {
    assertSignedIn(account);
    await getFriendFromServer(userNumber, account);
  });
  inBackground("Refreshing somebody from a group", refreshing);
}
