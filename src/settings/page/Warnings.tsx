/*
 * Puts one or more warnings before a step and gives a single answer as a promise. Asking stores an
 * answer function in the state, and as long as it is there, the cover is open. Each confirmation
 * leads to the next warning and the last one resolves with true; one cancel, or closing the cover,
 * resolves with false.
 */
import { useState } from "react";
import { CustomYarvoPopup } from "@/account/dialogs/CustomYarvoPopup";
import { type TextKey, translateText } from "@/core/texts";
import { Cover } from "@/ui/kit/layers/Cover";

export interface Warning {
  heading: TextKey;
  texts: readonly TextKey[];
}

interface WarningsProps {
  warnings: readonly Warning[];
  /** Each warning was confirmed, or one wasn't. */
  onAnswer(isConfirmed: boolean): void;
}

/** What can't be undone is asked more than once. */
function Warnings({ warnings, onAnswer }: WarningsProps) {
  const [step, setStep] = useState(0);
  const warning = warnings[step];
  if (!warning) return null;
  // With two warnings, confirming step 0 shows step 1, and confirming that one answers true.
  const isLast = step === warnings.length - 1;
  return (
    <CustomYarvoPopup
      key={step}
      alertHeading={translateText(warning.heading)}
      alertTexts={warning.texts.map((text) => translateText(text))}
      cancelCallback={() => onAnswer(false)}
      confirmCallback={() => (isLast ? onAnswer(true) : setStep(step + 1))}
    />
  );
}

type Answer = (isConfirmed: boolean) => void;

/** The element to draw, and the question, which resolves with whether all was confirmed. */
export function useWarnings(warnings: readonly Warning[]) {
  const [answer, setAnswer] = useState<Answer | null>(null);

  // The caller must draw the element as well, or nobody can answer and the promise stays open.
  function ask(): Promise<boolean> {
    // React calls a function given to a setter to get the next state. The answer is therefore
    // wrapped in another function; given bare, it would be run at once instead of being stored.
    return new Promise((resolve) =>
      setAnswer(() => (isConfirmed: boolean) => {
        setAnswer(null);
        resolve(isConfirmed);
      }),
    );
  }

  const element = (
    <Cover
      open={answer !== null}
      animation="fade"
      transparent
      label={translateText(warnings[0]?.heading ?? "WARNING")}
      onClose={() => answer?.(false)}
    >
      {answer && <Warnings warnings={warnings} onAnswer={answer} />}
    </Cover>
  );
  return { ask, element };
}
