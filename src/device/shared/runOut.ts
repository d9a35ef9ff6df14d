const LOOKS_EVERY_MS = 1000;

/**
 * Like `setTimeout`, whose timers stand still while a laptop sleeps. This one goes by the clock as well, so what has run
 * out in the meantime ends as the laptop wakes. Returns what stops it.
 */
export function onceRunOut(ms: number, run: () => void): () => void {
  const begunAt = Date.now();
  const timer = setTimeout(end, ms);
  const looks = setInterval(() => Date.now() - begunAt >= ms && end(), LOOKS_EVERY_MS);
  function stop(): void {
    clearTimeout(timer);
    clearInterval(looks);
  }
  function end(): void {
    stop();
    run();
  }
  return stop;
}
