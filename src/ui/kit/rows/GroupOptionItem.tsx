/*
 * Draws a card and the option buttons for it, both handing their remaining props on to the element
 * they render.
 */
import type { ComponentProps } from "react";
import { classNames } from "../classNames";
import { Icon, type IconName } from "../icons/Icon";
import styles from "./GroupOptionItem.module.css";

/** A rounded card of options in a sheet. What closes the sheet is a soft button under it. */
export function OptionGroup({ className, ...div }: ComponentProps<"div">) {
  return <div {...div} className={classNames(styles.options, className)} />;
}

interface OptionProps extends ComponentProps<"button"> {
  buttonText: string;
  iconName?: IconName;
  destructive?: boolean;
}

export function GroupOptionItem({
  buttonText,
  iconName,
  destructive,
  className,
  ...button
}: OptionProps) {
  // `type` stands before the spread, so a caller may still pass "submit". The classes stand after
  // it, so a caller's `className` adds to them and replaces none.
  return (
    <button
      type="button"
      {...button}
      className={classNames(
        styles.option,
        iconName && styles.pictured,
        destructive && styles.danger,
        className,
      )}
    >
      <span className={styles.text}>{buttonText}</span>
      {iconName && <Icon name={iconName} className={styles.icon} />}
    </button>
  );
}
