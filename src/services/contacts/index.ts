/*
 * Gathers the contact operations in one object, so that callers reach them all through a single
 * import.
 */
import { getAllFriends } from "@/messaging/friends/lists";
import { removeAllContacts } from "../uncalled";
import { getBlockedFriends } from "./blocking";
import { removeFriend } from "./removal";
import { addFriend } from "./saveContact";

export const friendsService = {
  getAllFriends,
  getBlockedFriends,
  addFriend,
  removeFriend,
  removeAllContacts,
};
