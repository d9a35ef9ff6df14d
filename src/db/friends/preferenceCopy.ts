/*
 * Keeps a profile of each friend in the preferences, under padded number and account, so that it
 * can be read without awaiting the database.
 */
import { prefs } from "@/core/prefs";
import { padNumber } from "@/wire/numbers";
import { type FriendFields, type FriendProfile, friendProfileFrom } from "@/wire/records/friend";
import { currentAccount } from "../engine/account";

export function friendCopy(userNumber: string | number, account: string) {
  return prefs.friend.of(padNumber(userNumber), account);
}

/** The copy that screens read while they draw. It never holds the agreed secret. */
export function setFriendInPreferences(friend: FriendFields, account = currentAccount()): void {
  const profile = friendProfileFrom(friend);
  friendCopy(profile.userNumber, account).set(profile);
}

export function getFriendInPreferences(
  userNumber: string | number | null | undefined,
  account = currentAccount(),
): FriendProfile | null {
  // Covers 0 and the empty string too, before either is padded into a key.
  if (!userNumber) return null;
  const stored = friendCopy(userNumber, account).get();
  // Narrowed on reading as well as on writing.
  return stored && friendProfileFrom(stored);
}
