import { classNames, px } from "../classNames";
import { Icon, type IconName } from "../icons/Icon";
import styles from "./Engraving.module.css";

/** One of the drawn illustrations, or any icon set into their ring. */
export type Illustration =
  | { picture: "unread" | "favourites" | "requests" | "groups" | "yourName"; icon?: never }
  | { icon: IconName; picture?: never };

type EngravingProps = { size?: number; className?: string } & (
  | (Illustration & { scene?: never })
  /** The address of a drawing that is set into the ring. */
  | { scene: string; picture?: never; icon?: never }
);

export function Engraving({ picture, icon, scene, size, className }: EngravingProps) {
  return (
    <span
      className={classNames(styles.engraving, styles[picture ?? "ring"], className)}
      style={{ "--engraving": px(size) }}
    >
      {icon && <Icon name={icon} duotone />}
      {scene && <i className={styles.scene} style={{ "--scene": `url("${scene}")` }} />}
    </span>
  );
}
