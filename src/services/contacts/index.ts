import { getAllFriends } from "@/messaging/friends/lists";
import { getBlockedFriends } from "./blocking";
import { removeAllContacts, removeFriend } from "./removal";
import { addFriend } from "./saveContact";

export const friendsService = {
  getAllFriends,
  getBlockedFriends,
  addFriend,
  removeFriend,
  removeAllContacts,
};
