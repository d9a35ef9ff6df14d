/** View once is pointed out once, and explained once, to each account. */
import { currentUserNumber } from "@/core/account";
import { askModal, EAllModals } from "@/core/modals";
import { prefs } from "@/core/prefs";

/**
 * Adds this modal's props to the shared interface, from which `PropsOfModal` types the component.
 */
declare module "@/core/modals" {
  interface ModalProps {
    ViewOnceInfoModal: { callback(): void };
  }
}

/**
 * A function, not a constant: the account is asked for at each call, so the mark belongs to
 * whoever is signed in then.
 */
const hintShown = () => prefs.VIEW_ONCE_HINT_SHOWN.of(currentUserNumber());
const infoShown = () => prefs.VIEW_ONCE_INFO_SHOWN.of(currentUserNumber());

export const shouldShowViewOnceHint = () => !hintShown().get();
export const markViewOnceHintShown = () => hintShown().set(true);
export const shouldShowViewOnceInfo = () => !infoShown().get();
export const markViewOnceInfoShown = () => infoShown().set(true);

/**
 * Doesn't mark the explanation as shown. That is left to the caller.
 */
export function showViewOnceInfo(): void {
  void askModal(EAllModals.ViewOnceInfoModal, "callback", {});
}
