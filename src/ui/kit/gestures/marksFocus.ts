import type { FocusEvent } from "react";

const marks = (focused: string) => ({
  onFocus({ currentTarget, target }: FocusEvent): void {
    currentTarget.toggleAttribute("data-focused", target.matches(focused));
  },
  onBlur({ currentTarget }: FocusEvent): void {
    currentTarget.removeAttribute("data-focused");
  },
});

/** Handlers that give an element `data-focused` while the keyboard's focus is on it or in it. */
export const marksFocus = marks(":focus-visible");

/** For a field: only while the focus is on a button in it, which then wears the one ring. */
export const marksFocusedButton = marks("button:focus-visible");
