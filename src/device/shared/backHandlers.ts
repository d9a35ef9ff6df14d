/*
 * Keeps handlers for the back key and asks them from the newest to the oldest until one returns
 * `true`.
 */
import type { BackKey, BackSource } from "../types";

export function createBackHandlers(): BackKey & { press(source?: BackSource): boolean } {
  const handlers = new Set<(source: BackSource) => boolean>();
  return {
    addHandler(handler) {
      handlers.add(handler);
      return () => void handlers.delete(handler);
    },
    // Reverses a copy, so a handler may remove itself while it is asked.
    press: (source = "back") => [...handlers].reverse().some((handler) => handler(source)),
  };
}
