import type { CSSProperties } from "react";
import sprite from "@/assets/art/icons.svg?no-inline";
import duotoneSprite from "@/assets/art/icons-duotone.svg?no-inline";
import firstSprite from "@/assets/art/icons-first.svg?no-inline";
import { classNames, px } from "../classNames";
import styles from "./Icon.module.css";
import { DRAWINGS, duotoneOf, type IconName, isFirstSeen } from "./registry";

export type { IconName };

interface IconProps {
  name: IconName;
  /** Without it, the `--icon` of the surroundings holds, else 24. */
  size?: number;
  duotone?: boolean;
  /** Only for an icon that says something no text beside it does. */
  label?: string;
  className?: string;
  style?: CSSProperties;
}

function addressOf(drawing: string, isDuotone = false): string {
  if (isDuotone) return `${duotoneSprite}#${duotoneOf(drawing)}`;
  return `${isFirstSeen(drawing) ? firstSprite : sprite}#${drawing}`;
}

/** Drawn in the colour of the text around it; names that end in "Red" in the danger colour. */
export function Icon({ name, size, duotone, label, className, style }: IconProps) {
  return (
    <svg
      role="img"
      aria-label={label}
      aria-hidden={label ? undefined : true}
      className={classNames(styles.icon, name.endsWith("Red") && styles.danger, className)}
      style={{ "--icon": px(size), ...style }}
    >
      <use href={addressOf(DRAWINGS[name], duotone)} />
    </svg>
  );
}
