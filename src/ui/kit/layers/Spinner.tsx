import type { ReactNode } from "react";
import { translateText } from "@/core/texts";
import { TextButton } from "../buttons/TextButton";
import { classNames } from "../classNames";
import { ActivityIndicator } from "../marks/Progress";
import styles from "./Dialog.module.css";
import { Layer, Scrim } from "./Layer";

export interface SpinnerProps {
  visible: boolean;
  textContent?: string;
  /** Lets the person end the wait, also by Escape and the back key. */
  onCancel?: (() => void) | undefined;
  /** In place of the indicator and the text. */
  children?: ReactNode;
}

/** Holds the whole app still while something must finish first. */
export function Spinner({ visible, textContent, onCancel, children }: SpinnerProps) {
  if (!visible) return null;
  return (
    <Layer
      rank="front"
      priority={0}
      label={textContent || translateText("LOADING")}
      onDismiss={onCancel}
      className={classNames(styles.centred, styles.patient)}
      data-testid="spinner"
    >
      <Scrim />
      <div className={styles.waiting}>
        {children ?? (
          <>
            <ActivityIndicator size={32} />
            {textContent && <p className="secondary">{textContent}</p>}
            {onCancel && (
              <TextButton className={styles.cancel} onClick={onCancel}>
                {translateText("CANCEL")}
              </TextButton>
            )}
          </>
        )}
      </div>
    </Layer>
  );
}
