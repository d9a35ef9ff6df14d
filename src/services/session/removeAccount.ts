import { createSharedRuns } from "@/core/async/serial";
import { tolerate } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { dbService } from "@/db";
import { resetFriendsSyncStateForUser } from "@/messaging/friends/lists";
import { deleteKeyPairs } from "@/messaging/keys/keyPairs";
import { forgetInFeatureLists } from "@/transport/incoming/featureFlags";
import { eraseChatsOf, forgetBackupFilesOf } from "../retention/erase";
import { deleteRememberedAccount } from "./rememberedList";

async function remove(userNumber: string): Promise<void> {
  await tolerate("Noting the removal", prefs.REMOVAL_OWED.of(userNumber).save(true));
  resetFriendsSyncStateForUser(userNumber);
  await eraseChatsOf(userNumber);
  await dbService.deleteAllFriendsofRemovedAccount(userNumber);
  await forgetBackupFilesOf(userNumber);
  await deleteKeyPairs(userNumber);
  await dbService.deleteRemainsOfRemovedAccount(userNumber);
  forgetInFeatureLists(userNumber);
  await deleteRememberedAccount(userNumber);
}

const shareRun = createSharedRuns<void>();

/**
 * Only what is on this device: nobody has proved that the account is his, so its backup stays on the server.
 * What breaks off is finished by the next start. The account's entry goes last, so that it can also be
 * removed again. Who asks amid a run waits for that one: ahead of it, he might sign in to what it takes.
 */
export function removeAccount(userNumber: string): Promise<void> {
  return shareRun(userNumber, () => remove(userNumber));
}
