/*
 * Gathers the friend functions of several modules into one object, whose later entries win over
 * spread ones of the same name.
 */
import {
  dropPicturesFromCopies,
  getFriendInPreferences,
  setFriendInPreferences,
} from "../profiles/preferenceCopy";
import * as contacts from "./contacts";
import { getAllMyFriendsAndStoreInMemory, loadPicturesOfChats } from "./friendsMap";
import * as lookups from "./lookups";
import { changeFriend, isFriendOutrun, noteFriendChange } from "./newest";
import * as writes from "./write";

/**
 * These two take a free `where`, which need not name an account, so they stay out of the object.
 */
const { readFriend, readFriends, ...lookupOperations } = lookups;

export const friendOperations = {
  ...contacts,
  ...lookupOperations,
  ...writes,
  changeFriend,
  dropPicturesFromCopies,
  getAllMyFriendsAndStoreInMemory,
  getFriendInPreferences,
  isFriendOutrun,
  loadPicturesOfChats,
  noteFriendChange,
  setFriendInPreferences,
};
