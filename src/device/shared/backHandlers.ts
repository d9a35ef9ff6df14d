import type { BackKey } from "../types";

export function createBackHandlers(): BackKey & { press(): boolean } {
  const handlers = new Set<() => boolean>();
  return {
    addHandler(handler) {
      handlers.add(handler);
      return () => void handlers.delete(handler);
    },
    press: () => [...handlers].reverse().some((handler) => handler()),
  };
}
