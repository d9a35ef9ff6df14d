import { useRef, useState } from "react";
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
  /** Resolves with the reason when these digits can't be the PIN, which is shown under emptied boxes. */
  onEntry: (pin: Typed) => Promise<string | undefined>;
}

/** One page of choosing a PIN. */
export function PinStep(props: PinStepProps) {
  const { title, explanation, pinLength, onLengthChange, wrongAttempt, onEntry } = props;
  const panel = useRef<PinPanelHandle>(null);
  const [refusal, setRefusal] = useState<string>();

  async function submit(pin: Typed): Promise<void> {
    setRefusal(await onEntry(pin));
    // Emptied after any answer: a lock may have come over this page, which is still there behind it.
    panel.current?._clearPin();
  }

  return (
    <PinPanel
      ref={panel}
      hideLogo
      hideForgotPin
      hideDontAsk
      pinLength={pinLength}
      wrongAttempt={wrongAttempt}
      refusal={refusal}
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
