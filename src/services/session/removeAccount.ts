import { createSharedRuns } from "@/core/async/serial";
import { tolerate } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { removeSecretsOfAccount } from "@/core/prefs/owners";
import { dbService } from "@/db";
import { resetFriendsSyncStateForUser } from "@/messaging/friends/lists";
import { forgetInFeatureLists } from "@/transport/incoming/featureFlags";
import { eraseChatsOf, forgetBackupFilesOf } from "../erasing/erase";
import { deleteRememberedAccount } from "./rememberedList";

async function remove(userNumber: string): Promise<void> {
  await tolerate("Noting the removal", prefs.REMOVAL_OWED.of(userNumber).save(true));
  resetFriendsSyncStateForUser(userNumber);
  // First, since a full disk may stop what follows.
  await tolerate("Forgetting an account's secrets", removeSecretsOfAccount(userNumber));
  await eraseChatsOf(userNumber);
  await dbService.deleteAllFriendsofRemovedAccount(userNumber);
  await forgetBackupFilesOf(userNumber);
  await dbService.deleteRemainsOfRemovedAccount(userNumber);
  forgetInFeatureLists(userNumber);
  await deleteRememberedAccount(userNumber);
}

const shareRun = createSharedRuns<void>();

/**
 * Removes only what is on this device: nobody has proved that the account is his, so its backup
 * stays on the server. The next start finishes a removal that was interrupted. The account's entry
 * is removed last, so that the removal can also be asked for again. Somebody who asks during a run
 * waits for that run: otherwise he might sign in while his data is still being removed.
 */
export function removeAccount(userNumber: string): Promise<void> {
  return shareRun(userNumber, () => remove(userNumber));
}
