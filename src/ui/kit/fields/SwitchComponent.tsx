/*
 * A switch that flips at once and tells the owner the new value, or, if controlled, waits for the
 * owner to change `defaultValue`.
 */
import { type ComponentProps, useRef, useState } from "react";
import { classNames } from "../classNames";
import styles from "./fields.module.css";

/** Of a quick double change only the first counts: most switches send a request. */
const SETTLE_MS = 500;

interface SwitchProps extends Omit<ComponentProps<"button">, "defaultValue"> {
  label: string;
  defaultValue: boolean;
  callback: (value: boolean) => void;
  /** Always shows `defaultValue`, and leaves the change to the owner. */
  controlled?: boolean;
}

export function SwitchComponent({
  label,
  defaultValue,
  callback,
  controlled,
  className,
  ...button
}: SwitchProps) {
  const [kept, setKept] = useState({ given: defaultValue, value: defaultValue });
  // Compared with `given`, not `value`: otherwise the person's own change would be undone at the
  // next render.
  if (kept.given !== defaultValue) setKept({ given: defaultValue, value: defaultValue });
  // Lets the first press through even within 500 ms of the page's start.
  const lastChange = useRef(Number.NEGATIVE_INFINITY);

  function toggle(): void {
    if (performance.now() - lastChange.current < SETTLE_MS) return;
    lastChange.current = performance.now();
    if (!controlled) setKept({ ...kept, value: !kept.value });
    // `kept` is still this render's value, so a switch showing false reports true.
    callback(!kept.value);
  }

  return (
    <button
      type="button"
      role="switch"
      aria-label={label}
      aria-checked={kept.value}
      {...button}
      className={classNames(styles.switch, className)}
      onClick={toggle}
    />
  );
}
