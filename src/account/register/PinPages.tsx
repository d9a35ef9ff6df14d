/*
 * The two PIN steps of registration, both built on PinPanel. The first hands the chosen PIN up to
 * the parent; the second compares the repetition with it and, if they match, runs the registration
 * under the main spinner. Whatever goes wrong in the second step empties the boxes, so the PIN can
 * be entered again on the same page.
 */
import { useRef, useState } from "react";
import { alertService } from "@/core/alerts";
import type { PinLength } from "@/core/corvel";
import { isInCall } from "@/core/state/calls";
import { translateText } from "@/core/texts";
import type { Typed } from "@/core/typed";
import { withMainSpinner } from "@/services/device/spinner";
import { PinPanel, type PinPanelHandle } from "../lock/PinPanel";
import { stepFailureText } from "../widgets/stepFailureText";
import styles from "./register.module.css";

const BARE_PANEL = { hideLogo: true, hideForgotPin: true, hideDontAsk: true };

interface ChoosePinProps {
  pinLength: PinLength;
  onLengthChange: (length: PinLength) => void;
  onChosen: (pin: Typed) => void;
}

export function ChoosePinPage({ pinLength, onLengthChange, onChosen }: ChoosePinProps) {
  return (
    <PinPanel
      {...BARE_PANEL}
      showPinOptions
      pinLength={pinLength}
      handlePinLengthChange={onLengthChange}
      pinCallback={onChosen}
    >
      <div className={styles.prompt}>
        <h1 data-testid="registerNumber_Text_12">{translateText("CHOOSE_A_PIN", pinLength)}</h1>
        <p data-testid="registerNumber_Text_13">{translateText("AS_AN_EXTRA_LAYER_OF_SECURITY")}</p>
      </div>
    </PinPanel>
  );
}

/**
 * pinLength has to be the length chosenPin was typed with, or the repetition could never match it.
 */
interface ConfirmPinProps {
  pinLength: PinLength;
  chosenPin: string;
  register: () => Promise<void>;
}

export function ConfirmPinPage({ pinLength, chosenPin, register }: ConfirmPinProps) {
  const panel = useRef<PinPanelHandle>(null);
  // Holds only the mismatch, which is shown inside the panel. Other obstacles are told in an alert
  // by askAgain.
  const [refusal, setRefusal] = useState<string>();

  /**
   * The boxes are emptied at once: the notice may be closed without its button, and full boxes take
   * no digit.
   */
  function askAgain(why: string): void {
    panel.current?._clearPin();
    alertService.show(why);
  }

  async function verifyPinAndRegister(confirmation: string): Promise<void> {
    // A mismatch is settled here, before register is called, so the server hears nothing of it.
    if (confirmation !== chosenPin) {
      panel.current?._clearPin();
      return setRefusal(translateText("CONFIRMATION_PIN_DOES_NOT_MATCH"));
    }
    // Clears the notice of an earlier mismatch, which would otherwise stay in view while the
    // account is being set up.
    setRefusal(undefined);
    // A new account would sign the present one out.
    if (isInCall()) return askAgain(translateText("CANNOT_SWITCH_ACCOUNT"));
    try {
      // The error is caught here and not passed on to the panel. The next matching entry calls
      // register again.
      await withMainSpinner(register);
    } catch (error) {
      askAgain(stepFailureText("Setting the account up", error));
    }
  }

  return (
    <PinPanel
      {...BARE_PANEL}
      ref={panel}
      pinLength={pinLength}
      refusal={refusal}
      pinCallback={verifyPinAndRegister}
    >
      <div className={styles.prompt}>
        <h1 data-testid="registerNumber_Text_14">{translateText("CONFIRM_CHOOSEN_PIN")}</h1>
        <p data-testid="registerNumber_Text_15">
          {translateText("PLEASE_REENTER_THE_PIN_YOUVE_SELECTED")}
        </p>
      </div>
    </PinPanel>
  );
}
