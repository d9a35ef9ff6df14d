import { appStore, updateContacts } from "@/core/store";
import { compareNames } from "@/core/texts";
import { isUserNumber } from "@/wire/numbers";
import { type FriendRecord, friendProfileFrom } from "@/wire/records/friend";
import { currentAccount } from "../engine/account";
import { loadedFriends } from "./friendsMap";

function byName(a: FriendRecord, b: FriendRecord): number {
  return compareNames(a.userName, b.userName) || Number(a.userNumber) - Number(b.userNumber);
}

export async function getMyFriendsInMyContacts(
  reload = false,
  account = currentAccount(),
): Promise<FriendRecord[]> {
  return (await loadedFriends(account, reload))
    .filter((friend) => friend.isInMyContacts && !friend.isBlockedByMe)
    .filter((friend) => isUserNumber(friend.userNumber))
    .sort(byName);
}

/** Also refreshes the contact screens, unless another account has signed in meanwhile. */
export async function getAndDispatchContacts(
  reload = false,
  account = currentAccount(),
): Promise<FriendRecord[]> {
  const contacts = await getMyFriendsInMyContacts(reload, account);
  // Copies without secrets: the store freezes what it is given, and the map's entries must change.
  if (account === currentAccount()) {
    appStore.dispatch(updateContacts(contacts.map(friendProfileFrom)));
  }
  return contacts;
}
