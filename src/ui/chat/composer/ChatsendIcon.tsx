import type { MouseEvent } from "react";
import { IconButton } from "@/ui/kit/buttons/IconButton";
import { classNames } from "@/ui/kit/classNames";
import { notePress } from "@/ui/kit/gestures/doubleTap";
import styles from "../text/composer.module.css";

/** For a press that must leave the caret in the field, and so the keyboard up. */
export const keepCaret = (event: MouseEvent) => event.preventDefault();

export function ChatsendIcon({ label, onPress }: { label: string; onPress(): void }) {
  return (
    <IconButton
      name="Send-01"
      label={label}
      className={classNames(styles.quick, styles.filled, styles.send)}
      data-testid="inputBar_View_5"
      onMouseDown={keepCaret}
      onClick={(event) => {
        notePress(event);
        onPress();
      }}
    />
  );
}
