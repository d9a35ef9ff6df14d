import type { ComponentProps } from "react";
import { classNames } from "../classNames";
import { Icon, type IconName } from "../icons/Icon";
import { ActivityIndicator } from "../marks/Progress";
import styles from "./buttons.module.css";

export interface AppButtonProps extends ComponentProps<"button"> {
  /** One `main` button to a screen; the others are `soft`. */
  variant?: "main" | "soft" | "danger";
  compact?: boolean;
  /** A spinner takes the label's place and presses are ignored; size and focus stay. */
  showLoader?: boolean;
  iconName?: IconName;
  isIconRight?: boolean;
}

export function AppButton({
  variant = "main",
  compact,
  showLoader,
  iconName,
  isIconRight,
  className,
  children,
  onClick,
  ...button
}: AppButtonProps) {
  return (
    <button
      type="button"
      {...button}
      aria-busy={showLoader || undefined}
      className={classNames(styles.button, styles[variant], compact && styles.compact, className)}
      onClick={showLoader ? (event) => event.preventDefault() : onClick}
    >
      <span className={classNames(styles.label, isIconRight && styles.iconRight)}>
        {iconName && <Icon name={iconName} />}
        {children}
      </span>
      {showLoader && <ActivityIndicator className={styles.loader} />}
    </button>
  );
}
