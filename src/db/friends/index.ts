import * as contacts from "./contacts";
import { getAllMyFriendsAndStoreInMemory } from "./friendsMap";
import * as lookups from "./lookups";
import { getFriendInPreferences, setFriendInPreferences } from "./preferenceCopy";
import * as writes from "./write";

export const friendOperations = {
  ...contacts,
  ...lookups,
  ...writes,
  getAllMyFriendsAndStoreInMemory,
  getFriendInPreferences,
  setFriendInPreferences,
};
