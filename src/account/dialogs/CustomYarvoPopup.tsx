import { useLayoutEffect } from "react";
import { translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { Icon } from "@/ui/kit/icons/Icon";
import { DialogCard } from "@/ui/kit/layers/Dialog";
import { catchSecondTap } from "@/ui/kit/layers/secondTap";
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

/** The warning before something that can't be undone. It fills its parent, and its owner removes it. */
export function CustomYarvoPopup({ alertHeading, alertTexts, ...answers }: PopupProps) {
  // It may come in the place of the warning before it, in the same layer.
  useLayoutEffect(catchSecondTap, []);
  const paragraphs = alertTexts.map((texts) => [texts].flat().join(""));
  const buttons = (
    <>
      <AppButton variant="soft" onClick={() => answers.cancelCallback()}>
        {translateText("CANCEL")}
      </AppButton>
      <AppButton variant="danger" onClick={() => answers.confirmCallback()}>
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
