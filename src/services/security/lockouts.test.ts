/*
 * Pins down the texts for the next lockout and for the time left of a running one, with cases at
 * the edges where the wording changes.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { EWrongPinTimes } from "@/db/accounts/wrongPinTimes";
import { calcRemaingTime, calculateLockTimeForAttempts } from "./lockouts";

test.each([
  [3, "15 minutes"],
  [5, "1 hour"],
  [6, "12 hours"],
  [7, "24 hours"],
  [8, "an unlimited time"],
  [9, ""],
  [Number.NaN, ""],
])("after %s wrong attempts the next lockout is for %j", (count, text) => {
  // Each count takes the first row whose `upTo` reaches it: 6 gives 12 hours. Neither 9 nor NaN
  // fits one, so both give an empty text.
  expect(calculateLockTimeForAttempts(count)).toBe(text);
});

test.each([
  [-1, false],
  [0, "0 seconds"],
  [60, "60 seconds"],
  [3599, "59m 59s"],
  [3600, "1h"],
  [3660, "1h 1m"],
  [40_000, "11h"],
])("%s seconds left of a lockout", (left, text) => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const totalDuration = EWrongPinTimes.ONE_DAY;
  // Dated back so that exactly `left` seconds remain. With 40,000 that is 11h 6m, and minutes are
  // shown only beside a single hour.
  const startTime = Date.now() - (totalDuration - left) * 1000;
  expect(calcRemaingTime({ startTime, totalDuration })).toBe(text);
});

test("a permanent lockout never ends, and one that never started doesn't run", () => {
  const totalDuration = EWrongPinTimes.PERMANENT;
  expect(calcRemaingTime({ startTime: 0, totalDuration })).toContain("permanently");
  expect(calcRemaingTime({ startTime: null, totalDuration })).toBe(false);
});
