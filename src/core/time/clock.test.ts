/*
 * Tests the clock and its message stamps under fake timers. The last stamp lives in the clock's
 * module and outlasts each test, so the tests depend on their order: those that take stamps set
 * the time past the earlier ones.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { globalState } from "../globalState";
import { prefs } from "../prefs";
import { getAccurateTime, getUniqueMessageTime, keepStampsAfter } from "./clock";

/**
 * An even number of milliseconds, so a phone's first stamp can be exactly this.
 */
const NOON = Date.UTC(2030, 0, 1, 12);

beforeEach(() => {
  vi.useFakeTimers({ now: NOON });
  globalState.timeOffsetInMiliSeconds = 0;
});
afterEach(() => vi.useRealTimers());

test("stamps keep rising while the clock stands or falls, and follow it again once it is ahead", () => {
  const stamps = [getUniqueMessageTime(), getUniqueMessageTime()];
  globalState.timeOffsetInMiliSeconds = -5000;
  stamps.push(getUniqueMessageTime());
  vi.setSystemTime(NOON - 60_000);
  stamps.push(getUniqueMessageTime());
  vi.setSystemTime(NOON + 6000);
  stamps.push(getUniqueMessageTime());
  // The second stamp is raised to 1 and then to the even 2; the falling clock goes on to 4 and 6.
  // At last 6000 less the offset of 5000 is 1000, ahead of 6 again.
  expect(stamps.map((stamp) => stamp - NOON)).toEqual([0, 2, 4, 6, 1000]);
});

test("a phone's stamps stay even behind the server's notice, whose time has a fraction", () => {
  vi.setSystemTime(NOON + 8000);
  for (const ahead of [100.5, 201.5]) {
    // 8100.5 is rounded up to 8101, so the next stamp is 8102; 8201.5 leads to 8204 in the same
    // way. Without the rounding the fraction would upset the step to an even number.
    keepStampsAfter(NOON + 8000 + ahead);
    expect(getUniqueMessageTime() % 2).toBe(0);
  }
});

test("a linked device never takes the phone's stamp", async () => {
  vi.setSystemTime(NOON + 10_000);
  const stamp = getUniqueMessageTime();
  await prefs.IS_LINKED_DEVICE.of("").save(true);
  vi.setSystemTime(NOON + 20_000);
  expect([stamp - NOON, getUniqueMessageTime() - NOON]).toEqual([10_000, 20_001]);
});

test("a local date is read day first and corrected like the present", () => {
  globalState.timeOffsetInMiliSeconds = 250;
  expect(getAccurateTime()).toBe(NOON + 250);
  // The third of February, as months count from 0 here; the final 250 is the offset set above.
  expect(getAccurateTime("03-02-2031 04:05:06")).toBe(new Date(2031, 1, 3, 4, 5, 6, 250).getTime());
  expect(getAccurateTime("31-02-2031 04:05:06")).toBeNaN();
  expect(getAccurateTime("tomorrow")).toBeNaN();
});

test("a clock that lags behind the server's last word gives no stamp again after a restart", async () => {
  prefs.lastServerTime.set(NOON + 60_000);
  const first = getUniqueMessageTime();
  const { device } = await import("@/device");
  vi.resetModules();
  // The fresh modules get the same device before the clock is loaded, so the new clock starts with
  // no last stamp but finds the server time that the first one moved past its own stamp.
  (await import("@/device")).installDevice(device);
  const restarted = await import("./clock");
  expect(restarted.getUniqueMessageTime()).toBeGreaterThan(first);
  // Left in place, this time ahead of the clock would push the stamps of any test added below.
  prefs.lastServerTime.remove();
});
