import { useRef } from "react";
import { plainAlerts } from "@/core/alerts";
import type { PinLength } from "@/core/corvel";
import { type TextKey, translateText } from "@/core/texts";
import type { Typed } from "@/core/typed";
import type { WrongAttemptInfo } from "@/services/security/lockouts";
import { takeFocus } from "@/ui/kit/layers/focus";
import { PinPanel, type PinPanelHandle } from "../lock/PinPanel";
import styles from "../register/register.module.css";

interface PinStepProps {
  title: TextKey;
  explanation?: TextKey;
  pinLength?: PinLength;
  /** Offers the other length. */
  onLengthChange?: (length: PinLength) => void;
  /** Of earlier wrong entries, where they count. */
  wrongAttempt?: WrongAttemptInfo;
  /** Resolves with the reason when the entry is refused, which is shown over emptied boxes. */
  onEntry: (pin: Typed) => Promise<string | undefined>;
}

/** One page of choosing a PIN. */
export function PinStep(props: PinStepProps) {
  const { title, explanation, pinLength, onLengthChange, wrongAttempt, onEntry } = props;
  const panel = useRef<PinPanelHandle>(null);

  async function submit(pin: Typed): Promise<void> {
    const refusal = await onEntry(pin);
    // Emptied after any answer: a lock may have come over this page, which is still there behind it.
    panel.current?._clearPin();
    if (refusal) plainAlerts.show(refusal);
  }

  return (
    <PinPanel
      ref={panel}
      hideLogo
      hideForgotPin
      hideDontAsk
      pinLength={pinLength}
      wrongAttempt={wrongAttempt}
      showPinOptions={onLengthChange !== undefined}
      handlePinLengthChange={onLengthChange}
      pinCallback={submit}
    >
      <div ref={takeFocus} tabIndex={-1} className={styles.prompt}>
        <h1>{translateText(title)}</h1>
        {explanation && <p>{translateText(explanation)}</p>}
      </div>
    </PinPanel>
  );
}
