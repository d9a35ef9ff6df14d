import { currentUserNumber } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import { isSpecialNumber } from "@/core/helpers/people";
import { isSocketConnected } from "@/core/state/socket";
import { dbService } from "@/db";
import { getFriendFromServer, unhurried } from "./lookup";
import { assertSignedIn } from "./store";

/** The app may stay open for weeks. */
const ASK_AGAIN_MS = 3_600_000;
const askedAt = new Map<string, number>();

/**
 * People who share only a group with the account don't tell it of a new name or new settings. So
 * they are looked up as they are shown, at most once an hour.
 */
export function refreshStranger(userNumber: string): void {
  const account = currentUserNumber();
  const name = `${account}:${userNumber}`;
  const now = performance.now();
  if (now - (askedAt.get(name) ?? Number.NEGATIVE_INFINITY) < ASK_AGAIN_MS) return;
  if (!isSocketConnected() || isSpecialNumber(userNumber)) return;
  const known = dbService.getFriendInPreferences(userNumber, account);
  if (!known || known.isInMyContacts) return;
  askedAt.set(name, now);
  const refreshing = unhurried(async () => {
    assertSignedIn(account);
    await getFriendFromServer(userNumber, account);
  });
  inBackground("Refreshing somebody from a group", refreshing);
}
