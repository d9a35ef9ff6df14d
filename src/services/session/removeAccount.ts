import { prefs } from "@/core/prefs";
import { dbService } from "@/db";
import { resetFriendsSyncStateForUser } from "@/messaging/friends/lists";
import { deleteKeyPairs } from "@/messaging/keys/keyPairs";
import { eraseChatsOf, purgeBackupsOf } from "../retention/erase";
import { deleteRememberedAccount } from "./rememberedList";

/** Its entry goes last, so that an account whose removal broke off can be removed again. */
export async function removeAccount(userNumber: string): Promise<void> {
  purgeBackupsOf(userNumber, "account removed", false);
  resetFriendsSyncStateForUser(userNumber);
  await eraseChatsOf(userNumber);
  await dbService.deleteAllFriendsofRemovedAccount(userNumber);
  await deleteKeyPairs(userNumber);
  await dbService.deleteRemainsOfRemovedAccount(userNumber);
  // The device's, but it lists the account. Every connection brings it anew.
  prefs.specialAccessYarvoSyncFeature.remove();
  await deleteRememberedAccount(userNumber);
}
