import type { FocusEvent } from "react";

const marks = (focused: string) => ({
  onFocus({ currentTarget, target }: FocusEvent): void {
    currentTarget.toggleAttribute("data-focused", target.matches(focused));
  },
  onBlur({ currentTarget }: FocusEvent): void {
    currentTarget.removeAttribute("data-focused");
  },
});

/** After a tap no button is marked, even if the page itself has moved the focus: see `layers/focusRings.ts`. */
const BY_KEY = ":focus-visible:not([data-pointing] button)";

/** Handlers that give an element `data-focused` while the keyboard's focus is on it or in it. */
export const marksFocus = marks(BY_KEY);

/** For a field: only while the focus is on a button in it, which then wears the one ring. */
export const marksFocusedButton = marks(`button${BY_KEY}`);
