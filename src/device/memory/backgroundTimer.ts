/*
 * Repeats one tick at an interval; a second `start` clears the first interval, so two don't run
 * side by side.
 */
import type { BackgroundTimer } from "../types";

export function createMemoryBackgroundTimer(): BackgroundTimer {
  let interval: ReturnType<typeof setInterval> | undefined;
  return {
    start(tick, intervalMs) {
      clearInterval(interval);
      interval = setInterval(tick, intervalMs);
    },
    stop: () => clearInterval(interval),
  };
}
