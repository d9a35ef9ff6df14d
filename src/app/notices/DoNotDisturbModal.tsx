/*
 * Asks for a confirmation before do-not-disturb and reports the answer through `callback`. The
 * tick lives in this component's state until the person confirms, and only then becomes a stored
 * preference.
 */
import { useState } from "react";
import { CheckRow } from "@/account/dialogs/CheckRow";
import { currentUserNumber } from "@/core/account";
import type { PropsOfModal } from "@/core/modals";
import { prefs } from "@/core/prefs";
import { translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { ModalCard } from "@/ui/shell/modals/ModalCard";

declare module "@/core/modals" {
  interface ModalProps {
    /**
     * `false` comes from the cancel button, `true` from the confirm button.
     */
    DoNotDisturbModal: { callback(isConfirmed: boolean): void };
  }
}

export function DoNotDisturbModal({ callback }: PropsOfModal<"DoNotDisturbModal">) {
  const [isTicked, setTicked] = useState(false);

  function confirm(): void {
    // Kept per account number, and written before the callback runs, so an opener that reads it
    // there finds it set. Cancelling drops the tick.
    if (isTicked) prefs.HIDE_DO_NOT_DISTURB_CONFIRMATION_MODAL.of(currentUserNumber()).set(true);
    callback(true);
  }

  return (
    <ModalCard
      icon="DND"
      title={translateText("IMPORTANT")}
      message={translateText("DND_MODAL_TEXT")}
      buttons={
        <>
          <AppButton variant="soft" onClick={() => callback(false)}>
            {translateText("CANCEL")}
          </AppButton>
          <AppButton onClick={confirm}>{translateText("CONFIRM")}</AppButton>
        </>
      }
    >
      <CheckRow label={translateText("DONT_SHOW_AGAIN")} isOn={isTicked} onChange={setTicked} />
    </ModalCard>
  );
}
