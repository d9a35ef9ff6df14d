/*
 * Draws a row of PIN boxes from two counts, with dots in the first ones, and puts the same
 * progress into an unseen status text for screen readers.
 */
import { translateText } from "@/core/texts";
import styles from "./PinPanel.module.css";

interface PinBoxesProps {
  /** How many digits have been entered. The digits themselves never reach the page. */
  filled: number;
  length: number;
}

export function PinBoxesComponent({ filled, length }: PinBoxesProps) {
  // Places count from 0, so with length 4 and filled 2, places 0 and 1 get a dot.
  const places = Array.from({ length }, (_, place) => place);
  return (
    <div
      className={styles.boxes}
      style={{ "--digits": length }}
      data-testid="pinBoxesComponent_View_1"
    >
      {places.map((place) => (
        <span key={place} className={styles.box} data-testid="pinBoxesComponent_View_2">
          {place < filled && (
            <span className={styles.dot} data-testid="pinBoxesComponent_AnimatedView_1" />
          )}
        </span>
      ))}
      <span role="status" className="unseen">
        {translateText("PIN_DIGITS_ENTERED", filled, length)}
      </span>
    </div>
  );
}
