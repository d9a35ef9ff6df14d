import { afterEach, expect, test, vi } from "vitest";
import { toastRequest } from "@/core/alerts";
import { sayIfOverLimit } from "./refusals";

afterEach(() => vi.useRealTimers());

test.each([
  ["inbox_full", 1],
  ["message_too_large", 12],
])("%s, met every five minutes for an hour, is said %i times", (statusCode, times) => {
  vi.useFakeTimers({ now: new Date("2026-03-16T09:00") });
  const said = new Set();
  for (let met = 0; met < 12; met++) {
    sayIfOverLimit({ status: "error", data: { statusCode } });
    said.add(toastRequest.get());
    vi.advanceTimersByTime(5 * 60_000);
  }
  said.delete(undefined);
  expect(said.size).toBe(times);
});
