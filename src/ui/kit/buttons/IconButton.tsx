import type { ComponentProps } from "react";
import { classNames } from "../classNames";
import { Icon, type IconName } from "../icons/Icon";
import styles from "./buttons.module.css";

interface IconButtonProps extends ComponentProps<"button"> {
  name: IconName;
  /** What the button does: read aloud, and shown under a resting mouse. */
  label: string;
  size?: number;
  /** `filled` puts the icon on a disc of the action colour. */
  variant?: "plain" | "accent" | "filled";
}

/** A child is a badge, drawn over the icon. */
export function IconButton({
  name,
  label,
  size,
  variant = "plain",
  className,
  children,
  ...button
}: IconButtonProps) {
  return (
    <button
      type="button"
      aria-label={label}
      title={label}
      {...button}
      className={classNames(
        styles.icon,
        styles[variant],
        children ? styles.badged : undefined,
        className,
      )}
    >
      <Icon name={name} size={size} />
      {children}
    </button>
  );
}
