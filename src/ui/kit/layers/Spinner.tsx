import type { ReactNode } from "react";
import { translateText } from "@/core/texts";
import { TextButton } from "../buttons/TextButton";
import { classNames } from "../classNames";
import { ActivityIndicator } from "../marks/Progress";
import styles from "./Dialog.module.css";
import { Layer, Scrim } from "./Layer";
import { usePresence } from "./usePresence";

interface WaitProps {
  textContent?: string;
  /** Lets the person end the wait. */
  onCancel?: (() => void) | undefined;
  /** In place of the indicator and the text. */
  children?: ReactNode;
}

/** The card of a wait. The ground around it is the layer's own. */
export function Wait({ textContent, onCancel, children }: WaitProps) {
  return (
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
  );
}

export interface SpinnerProps extends WaitProps {
  visible: boolean;
  /** What lies below shows the wait by itself, so that only a long one needs more. */
  isShownBelow?: boolean;
}

/** Holds the whole app still while something must finish first. Escape and the back key cancel it too. */
export function Spinner({ visible, isShownBelow, ...wait }: SpinnerProps) {
  if (!usePresence(visible)) return null;
  return (
    <Layer
      rank="front"
      priority={0}
      label={wait.textContent || translateText("LOADING")}
      closing={!visible}
      onDismiss={wait.onCancel}
      data-testid="spinner"
    >
      <div className={classNames(styles.centred, styles.patient, isShownBelow && styles.late)}>
        <Scrim />
        <Wait {...wait} />
      </div>
    </Layer>
  );
}
