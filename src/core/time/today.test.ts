/*
 * Checks that a subscriber to today is told when the date or the time zone changes, and that
 * stopping leaves no timer behind.
 */
import { afterEach, expect, test, vi } from "vitest";
import { installDevice } from "@/device";
import { createMemoryDevice } from "@/device/memory";
import { today } from "./today";

const { TZ = "" } = process.env;

afterEach(() => {
  process.env.TZ = TZ;
  vi.useRealTimers();
});

test("whoever shows a day hears of midnight, and of another time zone on coming back", () => {
  const device = createMemoryDevice();
  installDevice(device);
  process.env.TZ = "Europe/Vienna";
  vi.useFakeTimers({ now: new Date(2030, 0, 1, 23, 59, 30) });
  const days = [today.get()];
  const stop = today.subscribe(() => days.push(today.get()));
  // From 23:59:30 the tick after a minute lands at 00:00:30 on the next day.
  vi.advanceTimersByTime(60_000);

  device.setAppState("background");
  process.env.TZ = "Asia/Tokyo";
  device.setAppState("active");
  stop();
  vi.advanceTimersByTime(60_000);
  // Repeats are dropped, since a call may come without a change.
  expect([...new Set(days)]).toEqual([
    "Tue Jan 01 2030 -60",
    "Wed Jan 02 2030 -60",
    "Wed Jan 02 2030 -540",
  ]);
  expect(vi.getTimerCount()).toBe(0);
});
