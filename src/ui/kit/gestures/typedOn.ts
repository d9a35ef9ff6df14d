/** Whoever reads what has just come, and means to press it, takes longer from one press to the next. */
const PAUSE_MS = 700;

type Press = "keydown" | "touchend" | "click";

/**
 * Somebody who types on hasn't seen yet what has just come. Takes his presses from that, until he pauses or makes one
 * that `isTaken` leaves. `lastAt` is when he made the last one, if that is known.
 */
export function takeTypedOn<Kind extends Press>(
  kinds: readonly Kind[],
  isTaken: (event: WindowEventMap[Kind]) => boolean,
  lastAt = performance.now(),
): () => void {
  const presses = new AbortController();
  const take = (event: WindowEventMap[Kind]) => {
    if (event.timeStamp - lastAt >= PAUSE_MS || !isTaken(event)) return presses.abort();
    lastAt = event.timeStamp;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  for (const kind of kinds) {
    addEventListener(kind, take, { capture: true, passive: false, signal: presses.signal });
  }
  return () => presses.abort();
}
