import { alertFailure } from "@/api/tellFailure";
import { EAllModals, emitModalData } from "@/core/modals";
import { translateText } from "@/core/texts";
import { setOfflineLock } from "@/services/contacts/offlineLock";
import type { FriendProfile } from "@/wire/records/friend";

/** Shows the page on which the lock is switched, and applies what is saved there. */
export function openOfflineLock(otherUser: FriendProfile): void {
  function callback(isLocked?: boolean): void {
    emitModalData(EAllModals.OfflineLock, false);
    if (isLocked === undefined) return;
    setOfflineLock(otherUser.userNumber, isLocked).catch((error: unknown) => {
      alertFailure("Switching the offline lock", error, translateText("SETTINGS_NOT_SAVED"));
    });
  }
  emitModalData(EAllModals.OfflineLock, true, { otherUser, callback });
}
