/*
 * Runs followClock on fake timers and a device in memory, through midnight, a sleep and the end of
 * listening.
 */
import { afterEach, expect, test, vi } from "vitest";
import { installDevice } from "@/device";
import { createMemoryDevice } from "@/device/memory";
import { chatListTime, returnTimeDaySeperator } from "@/services/texts/timeLabels";
import { followClock } from "./useByClock";

afterEach(() => vi.useRealTimers());

test("a page that stays open overnight, or sleeps, calls yesterday's message that", () => {
  vi.useFakeTimers({ now: new Date("2026-03-16T23:58:30") });
  const phone = createMemoryDevice();
  installDevice(phone);
  const written = Date.now();
  let shown: string[] = [];
  const stop = followClock(() => {
    shown = [chatListTime(written), returnTimeDaySeperator(written, true)];
  });

  // The tick at 23:59:00 has filled the labels, and the clock now stands at 23:59:59, one second
  // short of the next.
  vi.advanceTimersByTime(89_000);
  expect(shown).toEqual(["23:58", "Today"]);
  vi.advanceTimersByTime(1000);
  expect(shown).toEqual(["Yesterday", "Yesterday"]);

  phone.setAppState("background");
  // Setting the clock fires no timer, so the new labels can come only from the app state.
  vi.setSystemTime(new Date("2026-03-18T09:00"));
  phone.setAppState("active");
  expect(shown).toEqual(["Monday", "Monday"]);

  stop();
  vi.setSystemTime(new Date("2026-03-19T09:00"));
  vi.advanceTimersByTime(60_000);
  expect(shown).toEqual(["Monday", "Monday"]);
});
