import { useSyncExternalStore } from "react";
import { getAccurateTime } from "@/core/time/clock";
import { device } from "@/device";

const MINUTE_MS = 60_000;

/**
 * Heard as each minute begins, and with it each day, and at once by whoever comes back to the app: the
 * timers of a phone stand still while it sleeps.
 */
export function followClock(listener: () => void): () => void {
  const untilNextMinute = () => MINUTE_MS - (getAccurateTime() % MINUTE_MS);
  let timer = setTimeout(tick, untilNextMinute());
  function tick(): void {
    timer = setTimeout(tick, untilNextMinute());
    listener();
  }
  const stopWatching = device.appState.onChange(listener);
  return () => {
    clearTimeout(timer);
    stopWatching();
  };
}

/** For what time alone changes on a page that stays open. Draws again when `read` gives something else. */
export function useByClock<Shown extends string | boolean>(read: () => Shown): Shown {
  return useSyncExternalStore(followClock, read);
}
