import { askForPin } from "@/account/ownerHere/askForPin";
import { alertFailure } from "@/api/tellFailure";
import { EAllModals, emitModalData } from "@/core/modals";
import { navigationEmit } from "@/core/navigation";
import { translateText } from "@/core/texts";
import { setOfflineLock } from "@/services/contacts/offlineLock";
import { attempt } from "@/ui/kit/attempt";
import type { FriendProfile } from "@/wire/records/friend";

const tellNotSaved = (what: string, error: unknown) =>
  alertFailure(what, error, translateText("SETTINGS_NOT_SAVED"));

/** Whoever holds the phone could otherwise cut the line, and read on all the same: so it goes only for the PIN. */
export function liftOfflineLock(userNumber: string, onLifted?: () => void): void {
  async function lift(): Promise<void> {
    await setOfflineLock(userNumber, false);
    navigationEmit({ type: "goback" });
    onLifted?.();
  }
  askForPin(() => void attempt("Lifting an offline lock", lift, tellNotSaved));
}

/** Shows the page on which the lock is switched, and applies what is saved there. */
export function openOfflineLock(otherUser: FriendProfile): void {
  const { userNumber } = otherUser;
  function callback(isLocked?: boolean): void {
    emitModalData(EAllModals.OfflineLock, false);
    const lock = () => setOfflineLock(userNumber, true);
    if (isLocked) void attempt("Switching the offline lock on", lock, tellNotSaved);
    else if (isLocked === false) liftOfflineLock(userNumber);
  }
  emitModalData(EAllModals.OfflineLock, true, { otherUser, callback });
}
