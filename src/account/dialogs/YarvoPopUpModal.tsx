/*
 * Fills the general warning popup for the removal of one account, with its number masked in the
 * heading. It doesn't close itself: both answers go to the opener, which takes it away.
 */
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { maskedNumber } from "@/wire/numbers";
import { CustomYarvoPopup, type PopupAnswers } from "./CustomYarvoPopup";

declare module "@/core/modals" {
  interface ModalProps {
    YarvoPopUpModal: PopupAnswers & { quon: string };
  }
}

export function YarvoPopUpModal({ quon, ...answers }: PropsOfModal<"YarvoPopUpModal">) {
  return (
    <CustomYarvoPopup
      {...answers}
      alertHeading={translateText("QUONS_DELETION_WARNING", maskedNumber(quon))}
      alertTexts={[translateText("SURE_YOU_WANT_TO_REMOVE_QUONS")]}
    />
  );
}
