/** Whoever reads what has just come, and means to press it, takes longer from one key to the next. */
const PAUSE_MS = 700;

/**
 * Somebody who types on hasn't seen yet what has just come. Takes his keys from that, until he pauses or presses one
 * that `isTaken` leaves.
 */
export function takeKeysTypedOn(isTaken: (event: KeyboardEvent) => boolean): () => void {
  const keys = new AbortController();
  let lastAt = performance.now();
  const take = (event: KeyboardEvent) => {
    if (event.timeStamp - lastAt >= PAUSE_MS || !isTaken(event)) return keys.abort();
    lastAt = event.timeStamp;
    event.preventDefault();
    event.stopImmediatePropagation();
  };
  addEventListener("keydown", take, { capture: true, signal: keys.signal });
  return () => keys.abort();
}
