/*
 * Draws a set of choices as buttons that act as a radio group. The parent holds the choice: a
 * click reports a key, and the new `selected` comes back as a prop. Just the selected button is a
 * tab stop, and arrow keys are left to a shared helper.
 */
import { type TextKey, translateText } from "@/core/texts";
import { classNames } from "@/ui/kit/classNames";
import { moveFocusByArrows } from "@/ui/kit/gestures/arrowKeys";
import styles from "./wallpapers.module.css";

interface SegmentsProps<Key extends string> {
  className?: string | undefined;
  label: string;
  segments: readonly { key: Key; text: TextKey }[];
  /**
   * Has to be the key of one of the segments, or Tab reaches none of them.
   */
  selected: Key;
  onSelect(key: Key): void;
}

/** A few choices side by side, of which one holds. */
export function Segments<Key extends string>(props: SegmentsProps<Key>) {
  return (
    <div
      role="radiogroup"
      aria-label={props.label}
      className={classNames(styles.segments, props.className)}
      onKeyDown={(event) => moveFocusByArrows(event, "x")}
    >
      {props.segments.map(({ key, text }) => (
        // biome-ignore lint/a11y/useSemanticElements: an input can't be drawn as a segment
        <button
          key={key}
          type="button"
          role="radio"
          aria-checked={key === props.selected}
          tabIndex={key === props.selected ? 0 : -1}
          className={styles.segment}
          onClick={() => props.onSelect(key)}
        >
          {translateText(text)}
        </button>
      ))}
    </div>
  );
}
