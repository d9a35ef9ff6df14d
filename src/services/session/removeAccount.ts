import { prefs } from "@/core/prefs";
import { dbService } from "@/db";
import { resetFriendsSyncStateForUser } from "@/messaging/friends/lists";
import { deleteKeyPairs } from "@/messaging/keys/keyPairs";
import { eraseChatsOf, purgeOwnBackupsOf } from "../retention/erase";
import { deleteRememberedAccount } from "./rememberedList";

/** Its entry goes last, so that an account whose removal broke off can be removed again. */
export async function removeAccount(userNumber: string): Promise<void> {
  purgeOwnBackupsOf(userNumber, "account removed", false);
  resetFriendsSyncStateForUser(userNumber);
  await eraseChatsOf(userNumber);
  await dbService.deleteAllFriendsofRemovedAccount(userNumber);
  await deleteKeyPairs(userNumber);
  await dbService.deleteRemainsOfRemovedAccount(userNumber);
  // The device's, but they name the account. Every connection brings them anew.
  prefs.featureLists.remove();
  await deleteRememberedAccount(userNumber);
}
