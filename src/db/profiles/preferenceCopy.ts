import { delay } from "@/core/async/deadline";
import { prefs } from "@/core/prefs";
import { storedPrefs } from "@/core/prefs/owners";
import { padNumber } from "@/wire/numbers";
import { type FriendFields, type FriendProfile, friendProfileFrom } from "@/wire/records/friend";
import { currentAccount } from "../engine/account";
import { renewPicture } from "./pictures";

function friendCopy(userNumber: string | number, account: string) {
  return prefs.friend.of(padNumber(userNumber), account);
}

/** Each start reads the copies of everybody, so they hold no picture, and nothing that is empty. */
function storedForm({ thumbBase64, ...profile }: FriendProfile): object {
  return Object.fromEntries(Object.entries(profile).filter(([, value]) => value));
}

/** The copy that screens read while they draw. It never holds the agreed secret. */
export function setFriendInPreferences(friend: FriendFields, account = currentAccount()): void {
  const profile = friendProfileFrom(friend);
  renewPicture(account, profile.userNumber, profile.thumbBase64);
  friendCopy(profile.userNumber, account).set(storedForm(profile));
}

export function removeFriendFromPreferences(userNumber: string, account: string): void {
  renewPicture(account, userNumber);
  friendCopy(userNumber, account).remove();
}

/** Without the small picture, which avatars have from `pictureAtHand`. */
export function getFriendInPreferences(
  userNumber: string | number | null | undefined,
  account = currentAccount(),
): FriendProfile | null {
  const stored = userNumber ? friendCopy(userNumber, account).get() : null;
  return stored && friendProfileFrom(stored);
}

const CHANGED_AT_ONCE = 100;

/** Earlier releases kept the pictures in the copies as well. */
export async function dropPicturesFromCopies(): Promise<void> {
  if (prefs.FRIENDS_KEPT_WITHOUT_PICTURES.get()) return;
  for (const [index, { friend = "", account = "" }] of storedPrefs.claimsOf("friend").entries()) {
    // There may be thousands, and somebody may be typing a PIN.
    if (index % CHANGED_AT_ONCE === 0) await delay(0);
    const copy = prefs.friend.of(friend, account);
    const stored = copy.get();
    if (stored) copy.set(storedForm(friendProfileFrom(stored)));
  }
  prefs.FRIENDS_KEPT_WITHOUT_PICTURES.set(true);
}
