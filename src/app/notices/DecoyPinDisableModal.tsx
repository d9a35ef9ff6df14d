/*
 * Tells that the decoy PIN is off for the current PIN length and offers to set one now or later.
 * The choice goes back through `closeCallback`; closing the card takes the way that `useLeave`
 * gives.
 */
import { globalState } from "@/core/globalState";
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { ModalCard } from "@/ui/shell/modals/ModalCard";
import { useLeave } from "@/ui/shell/navigation/place";

declare module "@/core/modals" {
  interface ModalProps {
    /**
     * Only the button for setting it now passes `true`. The one for later passes nothing, so
     * openers have to read `undefined` as a no.
     */
    DecoyPinDisableModal: { closeCallback(wantsDecoyPin?: boolean): void };
  }
}

export function DecoyPinDisableModal({ closeCallback }: PropsOfModal<"DecoyPinDisableModal">) {
  const length = globalState.digitPin;
  return (
    <ModalCard
      icon="DecoyPIN"
      title={translateText(`DECOY_PIN_DISABLE_ON_PIN_LENGTH${length}`)}
      message={translateText(`SECOND_TEXT_DECOY_DISABLE${length}`)}
      buttons={
        <>
          <AppButton variant="soft" onClick={() => closeCallback()}>
            {translateText("SETUP_LATER_SETTINGS")}
          </AppButton>
          <AppButton onClick={() => closeCallback(true)}>
            {translateText("SET_DECOY_PIN_NOW")}
          </AppButton>
        </>
      }
      onClose={useLeave()}
    />
  );
}
