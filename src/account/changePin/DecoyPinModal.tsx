/*
 * Sets a decoy PIN in two entries: the first is checked against the account's own PIN, and the
 * second has to repeat it before it is saved. The state `chosen` decides which step shows: empty
 * means the choice, filled means the confirmation. Both handlers go to PinStep, which shows the
 * text they resolve with as a refusal. The opener hears of a save or its failure through
 * decoyPinCallback, and of giving up through closeCallback.
 */
import { useState } from "react";
import { failureText } from "@/api/refusalText";
import { alertFailure } from "@/api/tellFailure";
import type { Corvel } from "@/core/corvel";
import type { PropsOfModal } from "@/core/modals";
import { translateText } from "@/core/texts";
import { withMainSpinner } from "@/services/device/spinner";
import { mayTryDecoy } from "@/services/lock/lock";
import { Screen } from "@/ui/kit/frame/Screen";
import { SettingHeaderComponent } from "@/ui/kit/frame/SettingHeaderComponent";
import { useBackHandler } from "@/ui/shell/navigation/place";
import { saveDecoyPin } from "./decoyPin";
import { PinStep } from "./PinStep";
import { decoyPinProblem } from "./pinRules";

declare module "@/core/modals" {
  interface ModalProps {
    DecoyPinModal: {
      user: Corvel;
      closeCallback(): void;
      decoyPinCallback(result: { status: "ok"; data: Corvel } | { status: "error" }): void;
    };
  }
}

export function DecoyPinModal({ user, ...opener }: PropsOfModal<"DecoyPinModal">) {
  const [chosen, setChosen] = useState("");

  function goBack(): true {
    // From the confirmation, going back forgets the first entry and returns to the choice; from
    // the choice it closes the modal.
    if (chosen) setChosen("");
    else opener.closeCallback();
    return true;
  }
  useBackHandler(goBack);

  async function choose(pin: string) {
    // Resolves without a text, so PinStep empties its boxes and gives no reason, and the choice
    // stays on the page.
    if (!(await mayTryDecoy())) return;
    const problem = await decoyPinProblem(pin, user);
    if (problem) return translateText(problem);
    setChosen(pin);
  }

  async function confirm(pin: string) {
    // `chosen` is kept after a mismatch, so the second entry can be tried again without choosing
    // anew.
    if (pin !== chosen) return translateText("CONFIRM_DECOY_PIN_ALERR");
    try {
      const stored = await withMainSpinner(() => saveDecoyPin(pin));
      // `stored` holds just the two decoy fields, laid over the user that the opener passed in.
      opener.decoyPinCallback({ status: "ok", data: { ...user, ...stored } });
    } catch (error) {
      alertFailure(
        "Setting the decoy PIN",
        error,
        translateText("DECOY_PIN_NOT_SET", failureText(error)),
      );
      opener.decoyPinCallback({ status: "error" });
    }
  }

  // The differing keys make React mount a new PinStep for the second step, so a refusal shown in
  // the first doesn't carry over.
  return (
    <Screen>
      <SettingHeaderComponent title={translateText("SET_DECOY_PIN")} onBack={goBack} />
      {chosen ? (
        <PinStep
          key="confirmation"
          title="CONFIRM_DECOY_PIN"
          explanation="ENTER_DECOY_PIN_AGAIN"
          onEntry={confirm}
        />
      ) : (
        <PinStep
          key="choice"
          title="SELECT_DECOY_PIN"
          explanation="DECOY_PIN_CHANGE_DESCRIPTION"
          onEntry={choose}
        />
      )}
    </Screen>
  );
}
