/** Removing what has the focus leaves it nowhere, and a screen reader says nothing of what came. */
export const hasLostFocus = () => document.activeElement === document.body;

/** A `ref` for a page (with a `tabIndex` of -1) that takes the place of another on its screen. */
export function takeLostFocus(page: HTMLElement | null): void {
  if (hasLostFocus()) page?.focus({ preventScroll: true });
}
