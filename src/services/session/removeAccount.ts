import { dbService } from "@/db";
import { resetFriendsSyncStateForUser } from "@/messaging/friends/lists";
import { deleteKeyPairs } from "@/messaging/keys/keyPairs";
import { forgetInFeatureLists } from "@/transport/incoming/featureFlags";
import { eraseChatsOf, purgeOwnBackupsOf } from "../retention/erase";
import { deleteRememberedAccount } from "./rememberedList";

/** Its entry goes last, so that an account whose removal broke off can be removed again. */
export async function removeAccount(userNumber: string): Promise<void> {
  void purgeOwnBackupsOf(userNumber, "account removed", false);
  resetFriendsSyncStateForUser(userNumber);
  await eraseChatsOf(userNumber);
  await dbService.deleteAllFriendsofRemovedAccount(userNumber);
  await deleteKeyPairs(userNumber);
  await dbService.deleteRemainsOfRemovedAccount(userNumber);
  forgetInFeatureLists(userNumber);
  await deleteRememberedAccount(userNumber);
}
