/** Puts work off until the frame that is being prepared has been drawn. */
export function runAfterInteractions(callback: () => void): void {
  requestAnimationFrame(() => setTimeout(callback, 0));
}
