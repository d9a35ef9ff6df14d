/*
 * Draws one way of adding a contact as a button with an icon and a caption. The tint picks the
 * style class of the same name.
 */
import { type TextKey, translateText } from "@/core/texts";
import { classNames } from "@/ui/kit/classNames";
import { Icon, type IconName } from "@/ui/kit/icons/Icon";
import styles from "./add.module.css";

export interface Way {
  icon: IconName;
  text: TextKey;
  tint: "link" | "manual" | "code";
  /**
   * Called without the click event, and its result is ignored, so functions that return a promise
   * fit too.
   */
  onPress(): unknown;
}

/** A square tile in a glowing frame, over its caption. */
export function GradientBox({ icon, text, tint, onPress, hideText }: Way & { hideText?: boolean }) {
  return (
    <button
      type="button"
      className={classNames(styles.way, styles[tint])}
      onClick={() => onPress()}
    >
      <span className={styles.tile}>
        <Icon name={icon} size={26} />
      </span>
      <span className={hideText ? "unseen" : undefined}>{translateText(text)}</span>
    </button>
  );
}
