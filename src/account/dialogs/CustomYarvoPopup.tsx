import { translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Icon } from "@/ui/kit/icons/Icon";
import { DialogCard } from "@/ui/kit/layers/Dialog";
import styles from "./dialogs.module.css";

export interface PopupAnswers {
  cancelCallback(): void;
  confirmCallback(): void;
}

interface PopupProps extends PopupAnswers {
  alertHeading: string;
  /** The paragraphs; the texts of a list run on in one. */
  alertTexts: readonly (string | readonly string[])[];
}

const SETTLE_MS = 500;

/** The second tap of a double one was meant for the warning before this one. */
function ignoreFirstTaps(button: HTMLButtonElement | null): void {
  button?.animate({ pointerEvents: ["none", "none"] }, SETTLE_MS);
}

/** The warning before something that can't be undone. It fills its parent, and its owner removes it. */
export function CustomYarvoPopup({ alertHeading, alertTexts, ...answers }: PopupProps) {
  const paragraphs = alertTexts.map((texts) => [texts].flat().join(""));
  const buttons = (
    <>
      <AppButton variant="soft" onClick={() => answers.cancelCallback()}>
        {translateText("CANCEL")}
      </AppButton>
      <AppButton ref={ignoreFirstTaps} variant="danger" onClick={() => answers.confirmCallback()}>
        {translateText("CONFIRM")}
      </AppButton>
    </>
  );
  return (
    <div className={styles.overlay}>
      <DialogCard className={styles.popup} buttons={buttons}>
        <Icon name="warning" size={64} className={styles.sign} />
        <div className={styles.paragraphs}>
          <h2>{alertHeading}</h2>
          {paragraphs.map((paragraph) => (
            <p key={paragraph} className={styles.note}>
              {paragraph}
            </p>
          ))}
        </div>
      </DialogCard>
    </div>
  );
}
