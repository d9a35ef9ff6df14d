/** Whether it lies under a layer, behind another screen or tab, or in one that is leaving. */
export const isOutOfReach = (element: Element | null | undefined): boolean =>
  Boolean(element?.closest('[inert], [aria-hidden="true"]'));

/**
 * Removing what has the focus leaves it nowhere, and a screen reader says nothing of what came. What is
 * only leaving is out of reach, and keeps the focus until the next frame.
 */
export function hasLostFocus(): boolean {
  const focused = document.activeElement;
  return focused === document.body || isOutOfReach(focused);
}

/** A `ref` for what is to be read out as it comes, wherever the focus is by then. */
export function takeFocus(element: HTMLElement | null): void {
  element?.focus({ preventScroll: true });
}

/** A `ref` for a page (with a `tabIndex` of -1) that takes the place of another on its screen. */
export function takeLostFocus(page: HTMLElement | null): void {
  if (hasLostFocus()) takeFocus(page);
}
