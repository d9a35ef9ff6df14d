import * as lists from "./lists";
import * as lookup from "./lookup";
import * as rooms from "./rooms";
import { generateKey } from "./store";
import { processFriends, processUserFriendsOnLogin } from "./sync";

export const friendOperations = {
  ...lookup,
  ...rooms,
  getAllFriends: lists.getAllFriends,
  resetFriendsSyncStateForUser: lists.resetFriendsSyncStateForUser,
  generateKey,

  processFriends,
  processUserFriendsOnLogin,
};
