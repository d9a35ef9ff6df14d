/**
 * A copy of the one setting that the page's first script goes by. That script can't wait for the sealed store, so the
 * copy lies in the clear: it may hold no more than a finder sees on the screen.
 */
const KEY = "opening";

export function readOpening(): string {
  try {
    return localStorage.getItem(KEY) ?? "";
  } catch {
    // The browser keeps nothing here.
    return "";
  }
}

/** Never throws: without a copy, the next start shows its splash. */
export function copyOpening(value: string | undefined): void {
  try {
    localStorage.removeItem(KEY);
    if (value !== undefined) localStorage.setItem(KEY, value);
  } catch {
    // The disk is full, or the browser keeps nothing here.
  }
}
