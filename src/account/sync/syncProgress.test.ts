/*
 * Runs the sync bar on fake timers, with animation frames replaced by 10 ms timeouts. The helper
 * records each percentage shown, and the tests check where the bar rests, how long it takes to
 * fill and when it reports its end.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { startSyncProgress } from "./syncProgress";

/**
 * Outlasts the slowest crawl: 45 steps of one percent, each at most about 1.45 s, take some 65 s.
 */
const A_LONG_TIME = 120_000;

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal("requestAnimationFrame", (draw: () => void) => setTimeout(draw, 10));
  // Passed by value, so the fake timers must already be installed here.
  vi.stubGlobal("cancelAnimationFrame", clearTimeout);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

function start(done = { contacts: false, conversations: false }) {
  const shown: number[] = [];
  const onFinished = vi.fn();
  const bar = startSyncProgress({ done, onFinished, onProgress: (value) => shown.push(value) });
  const after = (ms: number) => vi.advanceTimersByTime(ms) && shown.at(-1);
  return { ...bar, shown, after, onFinished };
}

test("the bar rests below each step, never goes back, and ends once after both", () => {
  const bar = start();
  expect(bar.after(A_LONG_TIME)).toBe(45);
  bar.complete("contacts");
  expect(bar.after(400)).toBe(50);
  expect(bar.after(A_LONG_TIME)).toBe(95);
  // A repeated step must be ignored, or the bar would glide back from 95 to 50.
  bar.complete("contacts");
  bar.complete("conversations");
  expect(bar.after(600)).toBe(100);
  expect(bar.onFinished).not.toHaveBeenCalled();
  bar.complete("conversations");
  bar.after(A_LONG_TIME);
  expect(bar.onFinished).toHaveBeenCalledOnce();
  expect(bar.shown).toEqual(bar.shown.toSorted((a, b) => a - b));
});

test.each([
  { contacts: false, conversations: true, restsAt: 45, finishes: 0 },
  { contacts: true, conversations: false, restsAt: 95, finishes: 0 },
  { contacts: true, conversations: true, restsAt: 100, finishes: 1 },
])("steps that were done before the bar showed count: %o", ({ restsAt, finishes, ...done }) => {
  const bar = start(done);
  expect(bar.after(A_LONG_TIME)).toBe(restsAt);
  expect(bar.onFinished).toHaveBeenCalledTimes(finishes);
});

test("a bar that was stopped doesn't finish", () => {
  const bar = start({ contacts: true, conversations: true });
  // Falls between the 2000 ms fill and the end of the 200 ms rest after it.
  bar.after(2100);
  bar.stop();
  bar.after(A_LONG_TIME);
  expect(bar.onFinished).not.toHaveBeenCalled();
});
