/** A timer that rings so late tells that the page was busy. */
const BUSY_MS = 50;

/**
 * Calls back once a press has been held for `ms`, unless it is called off. Timers that ran out while the page was
 * busy ring ahead of what the finger did meanwhile, so that is waited for.
 */
export function onceHeld(ms: number, step: () => void): () => void {
  let timer: ReturnType<typeof setTimeout>;
  function wait(pause: number): void {
    const due = performance.now() + pause;
    const ring = () => (performance.now() - due > BUSY_MS ? wait(BUSY_MS) : step());
    timer = setTimeout(ring, pause);
  }
  wait(ms);
  return () => clearTimeout(timer);
}
