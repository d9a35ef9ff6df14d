/*
 * Pins the rounding and the choice of unit in timeDifference on a frozen clock, with a time ahead
 * of now as its fourth row.
 */
import { afterEach, expect, test, vi } from "vitest";
import { globalState } from "@/core/globalState";
import { timeDifference } from "./timeDifference";

afterEach(() => vi.useRealTimers());

test.each([
  [59_600, "60 seconds ago"],
  [90_000, "2 minutes ago"],
  [45 * 86_400_000, "2 months ago"],
  [-120_000, "120 seconds ago"],
])("%i ms back reads %j", (elapsed, text) => {
  vi.useFakeTimers();
  // The phone's clock is an hour slow.
  globalState.timeOffsetInMiliSeconds = 3_600_000;
  expect(timeDifference(Date.now() + 3_600_000 - elapsed)).toBe(text);
});
