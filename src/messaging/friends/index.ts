/*
 * Merges the friend modules into one object; a name written out below wins over the same name from
 * a spread.
 */
import * as lists from "./lists";
import * as lookup from "./lookup";
import { generateKey } from "./store";
import { processFriends, processUserFriendsOnLogin } from "./sync";
import * as rooms from "./userActions";

export const friendOperations = {
  ...lookup,
  ...rooms,
  getAllFriends: lists.getAllFriends,
  resetFriendsSyncStateForUser: lists.resetFriendsSyncStateForUser,
  generateKey,

  processFriends,
  processUserFriendsOnLogin,
};
