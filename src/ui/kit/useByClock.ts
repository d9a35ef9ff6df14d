import { useSyncExternalStore } from "react";
import { getAccurateTime } from "@/core/time/clock";
import { device } from "@/device";

const MINUTE_MS = 60_000;

const listeners = new Set<() => void>();
let stop = () => {};

function tellAll(): void {
  for (const listener of [...listeners]) listener();
}

/**
 * Tells as each minute begins, and with it each day, and at once when the person comes back to the
 * app: the timers of a phone stand still while it sleeps.
 */
function start(): () => void {
  const untilNextMinute = () => MINUTE_MS - (getAccurateTime() % MINUTE_MS);
  let timer = setTimeout(tick, untilNextMinute());
  function tick(): void {
    timer = setTimeout(tick, untilNextMinute());
    tellAll();
  }
  const stopWatching = device.appState.onChange(tellAll);
  return () => {
    clearTimeout(timer);
    stopWatching();
  };
}

export function followClock(listener: () => void): () => void {
  if (listeners.size === 0) stop = start();
  listeners.add(listener);
  return () => {
    listeners.delete(listener);
    if (listeners.size === 0) stop();
  };
}

/** For what time alone changes on a page that stays open. Draws again when `read` gives something else. */
export function useByClock<Shown extends string | boolean>(read: () => Shown): Shown {
  return useSyncExternalStore(followClock, read);
}

/**
 * For a view that shows times and days all over. It changes with the day and the time zone: the
 * person may be on a journey.
 */
export function dateAndZone(): string {
  const now = new Date(getAccurateTime());
  return `${now.toDateString()} ${now.getTimezoneOffset()}`;
}
