import type { FocusEvent } from "react";

/** Handlers that give an element `data-focused` while the keyboard's focus is on it or in it. */
export const marksFocus = {
  onFocus({ currentTarget, target }: FocusEvent): void {
    currentTarget.toggleAttribute("data-focused", target.matches(":focus-visible"));
  },
  onBlur({ currentTarget }: FocusEvent): void {
    currentTarget.removeAttribute("data-focused");
  },
};
