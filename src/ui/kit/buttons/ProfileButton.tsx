import type { ComponentProps } from "react";
import { classNames } from "../classNames";
import { Icon, type IconName } from "../icons/Icon";
import styles from "./ProfileButton.module.css";

interface ProfileButtonProps extends ComponentProps<"button"> {
  iconName: IconName;
  text: string;
}

/** One of the row of shortcuts under the name on a profile. */
export function ProfileButton({ iconName, text, className, ...button }: ProfileButtonProps) {
  return (
    <button type="button" {...button} className={classNames(styles.shortcut, className)}>
      <Icon name={iconName} size={26} />
      <span className="one-line">{text}</span>
    </button>
  );
}
