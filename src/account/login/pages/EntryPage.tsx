import type { ReactNode } from "react";
import { type TextKey, translateText } from "@/core/texts";
import { AppButton } from "@/ui/kit/buttons/AppButton";
import { ScrollArea } from "@/ui/kit/frame/Screen";
import styles from "../login.module.css";

export interface ContinueProps {
  isBusy: boolean;
  onContinue: () => void;
  /** At the foot of the page, out of the button's way while the keyboard is up. */
  footer?: ReactNode;
}

interface EntryPageProps extends ContinueProps {
  isComplete: boolean;
  button?: TextKey;
  children: ReactNode;
}

/** A question, its field and the button that Enter presses too. */
export function EntryPage({
  isComplete,
  isBusy,
  onContinue,
  footer,
  button = "CONTINUE",
  children,
}: EntryPageProps) {
  return (
    <form
      className={styles.form}
      onSubmit={(event) => {
        event.preventDefault();
        if (isComplete && !isBusy) onContinue();
      }}
    >
      <ScrollArea className={styles.page}>
        {children}
        <AppButton
          type="submit"
          disabled={!isComplete}
          showLoader={isBusy}
          className={styles.continue}
          data-testid="loginButton_View_1"
        >
          {translateText(button)}
        </AppButton>
        {footer}
      </ScrollArea>
    </form>
  );
}
