import type { ReactNode } from "react";
import { translateText } from "@/core/texts";
import { classNames } from "../classNames";
import { ActivityIndicator } from "../marks/Progress";
import styles from "./Dialog.module.css";
import { Layer, Scrim } from "./Layer";

interface SpinnerProps {
  visible: boolean;
  textContent?: string;
  /** Lets Escape and the back key end the wait. */
  onCancel?: () => void;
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
          </>
        )}
      </div>
    </Layer>
  );
}
