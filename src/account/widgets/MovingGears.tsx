/*
 * Draws the same icon three times inside a span hidden from screen readers, and hands the size to
 * the stylesheet as the custom property `--gears`.
 */
import { classNames, px } from "@/ui/kit/classNames";
import { Icon } from "@/ui/kit/icons/Icon";
import styles from "./MovingGears.module.css";

/** Three wheels that turn while somebody is at work. */
export function MovingGears({ size = 120, className }: { size?: number; className?: string }) {
  return (
    <span
      aria-hidden
      className={classNames(styles.gears, className)}
      style={{ "--gears": px(size) }}
    >
      <Icon name="SettingsIcon" duotone />
      <Icon name="SettingsIcon" duotone />
      <Icon name="SettingsIcon" duotone />
    </span>
  );
}
