/**
 * Behind a lock somebody types the PIN, and each digit wants its answer. What is drawn there meanwhile is drawn
 * in slices, and all that is left of it at once when the lock has gone.
 */
import { startTransition, useEffect, useState } from "react";
import { isAppLocked, onceUncovered } from "@/core/appLock";

/** `redraw` may be called twice. The result calls off the second time. */
export function drawCalmly(redraw: () => void): () => void {
  if (isAppLocked()) startTransition(redraw);
  return onceUncovered(redraw);
}

/** False until a view behind a lock is due to be drawn. */
export function useDrawnCalmly(): boolean {
  const [isDrawn, setDrawn] = useState(() => !isAppLocked());
  useEffect(() => (isDrawn ? undefined : drawCalmly(() => setDrawn(true))), [isDrawn]);
  return isDrawn;
}
