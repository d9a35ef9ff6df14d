/*
 * A native button drawn as text; callers' props may replace even its default type.
 */
import type { ComponentProps } from "react";
import { classNames } from "../classNames";
import styles from "./buttons.module.css";

export function TextButton({ className, ...button }: ComponentProps<"button">) {
  return <button type="button" {...button} className={classNames(styles.text, className)} />;
}
