/*
 * Draws a single button with a plus, a label and a caret, and leaves what a press does to the
 * caller.
 */
import { translateText } from "@/core/texts";
import { classNames } from "@/ui/kit/classNames";
import { Icon } from "@/ui/kit/icons/Icon";
import styles from "./switch.module.css";

/** Ends a list of accounts. */
export function AddAccountRow({ compact, onPress }: { compact?: boolean; onPress(): void }) {
  // The click handler is wrapped so that `onPress` isn't handed the click event.
  return (
    <button
      type="button"
      className={classNames(styles.row, compact && styles.compact)}
      onClick={() => onPress()}
    >
      <span className={styles.disc}>
        <Icon name="plus" size={20} />
      </span>
      <span className="grow">{translateText("ADD_ANOTHER_YARVO_NUMBER")}</span>
      <Icon name="caret-right" size={16} />
    </button>
  );
}
