/** Beyond it a timer is late because the page stood still, not because it was busy. */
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
