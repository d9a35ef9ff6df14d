import * as contacts from "./contacts";
import { getAllMyFriendsAndStoreInMemory } from "./friendsMap";
import * as lookups from "./lookups";
import { loadPicturesOfChats } from "./pictures";
import {
  dropPicturesFromCopies,
  getFriendInPreferences,
  setFriendInPreferences,
} from "./preferenceCopy";
import * as writes from "./write";

export const friendOperations = {
  ...contacts,
  ...lookups,
  ...writes,
  dropPicturesFromCopies,
  getAllMyFriendsAndStoreInMemory,
  getFriendInPreferences,
  loadPicturesOfChats,
  setFriendInPreferences,
};
