/*
 * Meets the same limit again and again on a fake clock and counts the notices shown.
 */
import { afterEach, expect, test, vi } from "vitest";
import { toastRequest } from "@/core/alerts";
import { sayIfOverLimit } from "./refusals";

afterEach(() => vi.useRealTimers());

// The twelve meetings span 55 minutes: within the hour's pause of `inbox_full`, but each past the
// one minute of `message_too_large`.
test.each([
  ["inbox_full", {}, 1],
  ["inbox_full", { awaitsFirst: true }, 0],
  ["message_too_large", {}, 12],
])("%s %o, met 12 times in an hour, is said %i times", (statusCode, details, times) => {
  vi.useFakeTimers({ now: new Date("2026-03-16T09:00") });
  const said = new Set();
  for (let met = 0; met < 12; met++) {
    sayIfOverLimit({ status: "error", data: { ...details, statusCode } });
    said.add(toastRequest.get());
    vi.advanceTimersByTime(5 * 60_000);
  }
  said.delete(undefined);
  expect(said.size).toBe(times);
});
