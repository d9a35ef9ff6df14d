/** Removing what has the focus leaves it nowhere, and a screen reader says nothing of what came. */
export const hasLostFocus = () => document.activeElement === document.body;

/** A `ref` for what is to be read out as it comes, wherever the focus is by then. */
export function takeFocus(element: HTMLElement | null): void {
  element?.focus({ preventScroll: true });
}

/** A `ref` for a page (with a `tabIndex` of -1) that takes the place of another on its screen. */
export function takeLostFocus(page: HTMLElement | null): void {
  if (hasLostFocus()) takeFocus(page);
}
