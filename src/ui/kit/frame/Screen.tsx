import type { ComponentProps } from "react";
import { classNames } from "../classNames";
import styles from "./Screen.module.css";

interface ScreenProps extends ComponentProps<"div"> {
  background?: "home" | "start" | "lock" | "chat" | "call" | "plain";
}

/** A column of fixed parts on one of the backgrounds; a `ScrollArea` or list takes the rest. */
export function Screen({ background = "home", className, ...div }: ScreenProps) {
  return <div {...div} className={classNames(styles.screen, styles[background], className)} />;
}

export function ScrollArea({ className, ...div }: ComponentProps<"div">) {
  return <div {...div} className={classNames(styles.scroll, className)} />;
}
