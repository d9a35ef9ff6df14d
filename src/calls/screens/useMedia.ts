/*
 * Tells whether a media query matches, and renders the component again when that changes.
 */
import { useCallback, useSyncExternalStore } from "react";

/** For what CSS alone can't lay out anew. */
export function useMedia(query: string): boolean {
  // Kept until the query changes, as React subscribes anew for each new function.
  const subscribe = useCallback(
    (onChange: () => void) => {
      const list = matchMedia(query);
      list.addEventListener("change", onChange);
      return () => list.removeEventListener("change", onChange);
    },
    [query],
  );
  return useSyncExternalStore(subscribe, () => matchMedia(query).matches);
}
