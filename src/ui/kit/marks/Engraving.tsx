import { classNames, px } from "../classNames";
import { Icon, type IconName } from "../icons/Icon";
import styles from "./Engraving.module.css";

/** One of the drawn illustrations, or any icon set into their ring. */
export type Illustration =
  | { picture: "unread" | "favourites" | "requests" | "groups" | "yourName"; icon?: never }
  | { icon: IconName; picture?: never };

type EngravingProps = Illustration & { size?: number; className?: string };

export function Engraving({ picture, icon, size, className }: EngravingProps) {
  return (
    <span
      className={classNames(styles.engraving, styles[picture ?? "ring"], className)}
      style={{ "--engraving": px(size) }}
    >
      {icon && <Icon name={icon} duotone />}
    </span>
  );
}
