import { device } from "@/device";
import type { Readable } from "../createStore";
import { getAccurateTime } from "./clock";

const LOOK_EVERY_MS = 60_000;

/**
 * The date and the time zone of this place. Whoever shows "Yesterday" or a time of day draws again with it:
 * an app stays open overnight, and goes on journeys.
 */
export const today: Readable<string> = {
  get() {
    const now = new Date(getAccurateTime());
    return `${now.toDateString()} ${now.getTimezoneOffset()}`;
  },
  subscribe(listener) {
    const timer = setInterval(listener, LOOK_EVERY_MS);
    const stopWatching = device.appState.onChange(() => listener());
    return () => {
      clearInterval(timer);
      stopWatching();
    };
  },
};
