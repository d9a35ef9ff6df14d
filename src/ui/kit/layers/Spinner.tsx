import type { ReactNode } from "react";
import { translateText } from "@/core/texts";
import { TextButton } from "../buttons/TextButton";
import { classNames } from "../classNames";
import { ActivityIndicator } from "../marks/Progress";
import styles from "./Dialog.module.css";
import { Layer, Scrim } from "./Layer";

interface WaitProps {
  textContent?: string;
  /** Lets the person end the wait. */
  onCancel?: (() => void) | undefined;
  /** In place of the indicator and the text. */
  children?: ReactNode;
}

/** A wait on the dimmed ground of the layer that it stands in. */
export function Wait({ textContent, onCancel, children }: WaitProps) {
  return (
    <>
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
    </>
  );
}

export interface SpinnerProps extends WaitProps {
  visible: boolean;
  /** What lies below shows the wait by itself, so that only a long one needs more. */
  isShownBelow?: boolean;
}

/** Holds the whole app still while something must finish first. Escape and the back key cancel it too. */
export function Spinner({ visible, isShownBelow, ...wait }: SpinnerProps) {
  if (!visible) return null;
  return (
    <Layer
      rank="front"
      priority={0}
      label={wait.textContent || translateText("LOADING")}
      onDismiss={wait.onCancel}
      className={classNames(styles.centred, styles.patient, isShownBelow && styles.late)}
      data-testid="spinner"
    >
      <Wait {...wait} />
    </Layer>
  );
}
