import { useRef, useState } from "react";
import { alertService } from "@/core/alerts";
import { corvelService } from "@/core/corvel";
import { globalState } from "@/core/globalState";
import { type TextKey, translateText } from "@/core/texts";
import type { Typed } from "@/core/typed";
import { provePin } from "@/services/lock/entries";
import { PinPanel, type PinPanelHandle } from "../lock/PinPanel";
import { PinScreen } from "../lock/PinScreen";
import { useWrongAttempts } from "../lock/useWrongAttempts";
import { LoginHeader } from "../login/LoginHeader";
import { PinPrompt } from "../login/pages/PinPrompt";

/** A step that nobody has asked for, so its name is said and it may be skipped. */
export interface OptionalStep {
  name: TextKey;
  skip: () => void;
}

interface ProvePinProps {
  onBack?: () => void;
  optional?: OptionalStep;
  onProven?: () => void;
}

/** Asks whoever holds the open app for its PIN. */
export function ProvePin({ onBack, optional, onProven }: ProvePinProps) {
  const [user] = useState(() => ({ ...corvelService.get() }));
  const [wrongAttempt, setRefused] = useWrongAttempts();
  const panel = useRef<PinPanelHandle>(null);

  async function submit(pin: Typed): Promise<void> {
    const proof = await provePin(pin);
    // Also after the right one: the step that needed it may fail, and ask for it once more.
    panel.current?._clearPin();
    if (proof.isRight) return onProven?.();
    setRefused(proof.wrongAttempt);
    if (proof.reason) alertService.show(proof.reason);
  }

  const words = optional
    ? ({ title: optional.name, reason: "VERIFICATION_PIN" } as const)
    : ({ title: "VERIFICATION_PIN", reason: "PIN_BEFORE_WAY_IN" } as const);
  return (
    <PinScreen>
      <LoginHeader isFloating onBack={optional ? undefined : onBack} onSkip={optional?.skip} />
      <PinPanel
        ref={panel}
        hideDontAsk
        hideForgotPin
        wrongAttempt={wrongAttempt}
        pinCallback={submit}
      >
        <PinPrompt
          user={user}
          pinLength={globalState.digitPin}
          title={translateText(words.title)}
          reason={translateText(words.reason)}
        />
      </PinPanel>
    </PinScreen>
  );
}
