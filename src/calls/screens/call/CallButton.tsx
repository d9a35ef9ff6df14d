/*
 * Draws a call control as an icon on a disc, with its label written below or, without isLabelled,
 * shown as a tooltip.
 */
import type { ComponentProps } from "react";
import { classNames } from "@/ui/kit/classNames";
import { Icon, type IconName } from "@/ui/kit/icons/Icon";
import styles from "./controls.module.css";

interface CallButtonProps extends ComponentProps<"button"> {
  name: IconName;
  label: string;
  look?: "plain" | "end" | "accept";
  /** Writes the label under the button. */
  isLabelled?: boolean;
}

export function CallButton(props: CallButtonProps) {
  // What remains in button is spread after type, aria-label and title, so a caller may override
  // those. The className is taken out first and joined to the control's own instead of replacing
  // it.
  const { name, label, look = "plain", isLabelled, className, ...button } = props;
  return (
    <button
      type="button"
      aria-label={label}
      title={isLabelled ? undefined : label}
      {...button}
      className={classNames(styles.control, className)}
    >
      <span className={classNames(styles.disc, styles[look])}>
        <Icon name={name} />
      </span>
      {isLabelled && <span className={styles.label}>{label}</span>}
    </button>
  );
}
