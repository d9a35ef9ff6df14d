import { alertService } from "@/core/alerts";
import { logFailure } from "@/core/debugLog";
import { emitModalData } from "@/core/modals";
import { translateText } from "@/core/texts";
import { dbService } from "@/db";
import { resetFriendsSyncStateForUser } from "@/messaging/friends/lists";
import { deleteKeyPairs } from "@/messaging/keys/keyPairs";
import { withMainSpinner } from "@/services/device/spinner";
import { eraseChatsOf, purgeBackupsOf } from "@/services/retention/erase";
import { deleteRememberedAccount } from "@/services/session/rememberedList";

/** Its entry goes last, so that an account whose removal broke off can be removed again. */
export async function removeAccount(userNumber: string): Promise<void> {
  purgeBackupsOf(userNumber, "account removed", false);
  resetFriendsSyncStateForUser(userNumber);
  await eraseChatsOf(userNumber);
  await dbService.deleteAllFriendsofRemovedAccount(userNumber);
  await deleteKeyPairs(userNumber);
  await dbService.deleteRemainsOfRemovedAccount(userNumber);
  await deleteRememberedAccount(userNumber);
}

function confirmRemoval(quon: string): Promise<boolean> {
  return new Promise((resolve) => {
    const answer = (isConfirmed: boolean) => () => {
      emitModalData("YarvoPopUpModal", false);
      resolve(isConfirmed);
    };
    const props = { quon, cancelCallback: answer(false), confirmCallback: answer(true) };
    emitModalData("YarvoPopUpModal", true, props);
  });
}

/** Asks, takes an account that isn't signed in off this device with all its data, and says how it went. */
export async function askToRemoveAccount(userNumber: string): Promise<boolean> {
  if (!(await confirmRemoval(userNumber))) return false;
  try {
    await withMainSpinner(() => removeAccount(userNumber));
  } catch (error) {
    logFailure("Removing an account", error);
    alertService.show(translateText("SOMETHING_WENT_WRONG"));
    return false;
  }
  alertService.show(translateText("QUONS_REMOVED_SUCCESSFULLY"));
  return true;
}
