/** A timer that is later than this was held up by a page that stood still, not by a busy one. */
const LATE_MS = 5000;

/**
 * Calls `onSilence` once `ms` have passed since the last `restart`. Phones freeze an app that is left,
 * and the work that is waited for with it: as it wakes, that work gets the whole time again.
 */
export function createSilenceTimer(ms: number, onSilence: () => void) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  function restart(): void {
    clearTimeout(timer);
    const due = Date.now() + ms;
    timer = setTimeout(() => (Date.now() > due + LATE_MS ? restart() : onSilence()), ms);
  }
  return { restart, stop: () => clearTimeout(timer) };
}
