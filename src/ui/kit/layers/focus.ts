/**
 * Removing what has the focus leaves it nowhere, and a screen reader says nothing of what came. What is
 * only leaving is inert, and keeps the focus until the next frame.
 */
export function hasLostFocus(): boolean {
  const focused = document.activeElement;
  return focused === document.body || Boolean(focused?.closest("[inert]"));
}

/** A `ref` for what is to be read out as it comes, wherever the focus is by then. */
export function takeFocus(element: HTMLElement | null): void {
  element?.focus({ preventScroll: true });
}

/** A `ref` for a page (with a `tabIndex` of -1) that takes the place of another on its screen. */
export function takeLostFocus(page: HTMLElement | null): void {
  if (hasLostFocus()) takeFocus(page);
}
