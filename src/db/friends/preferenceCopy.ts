import { prefService } from "@/core/prefs";
import { isRecord, unwrapJson } from "@/wire/json";
import { padNumber } from "@/wire/numbers";
import { type FriendFields, type FriendProfile, friendProfileFrom } from "@/wire/records/friend";
import { currentAccount } from "../engine/account";

export function friendPreferenceKey(userNumber: string | number, account: string): string {
  return `${padNumber(userNumber)}_${account}`;
}

/** The copy that screens read while they draw. It never holds the agreed secret. */
export function setFriendInPreferences(friend: FriendFields, account = currentAccount()): void {
  const profile = friendProfileFrom(friend);
  prefService.setSetting(friendPreferenceKey(profile.userNumber, account), JSON.stringify(profile));
}

export function getFriendInPreferences(
  userNumber: string | number | null | undefined,
  account = currentAccount(),
): FriendProfile | null {
  if (!userNumber) return null;
  const stored = unwrapJson(prefService.getSetting(friendPreferenceKey(userNumber, account)));
  return isRecord(stored) ? friendProfileFrom(stored) : null;
}
