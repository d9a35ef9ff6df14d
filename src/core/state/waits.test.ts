/*
 * Drives `createLongWait` with fake timers and the PIN lock to check that only an unbroken second
 * of waiting in sight counts as long.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { setPinLockShown } from "../appLock";
import { createStore } from "../createStore";
import { createLongWait } from "./waits";

test("a wait is worth a word only once somebody has had it before his eyes for a second", () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const isWaiting = createStore(true);
  const isLong = createLongWait(isWaiting.get, [isWaiting.subscribe]);
  const after = (ms: number) => {
    vi.advanceTimersByTime(ms);
    return isLong.get();
  };

  expect(after(1000)).toBe(true);
  // Each ended wait clears its timer, so two waits of 900 ms don't add up to a long one.
  for (const wait of [false, true, false, true]) {
    isWaiting.set(wait);
    expect(after(900)).toBe(false);
  }
  setPinLockShown(true);
  expect(after(5000)).toBe(false);
  setPinLockShown(false);
  expect(after(900)).toBe(false);
  expect(after(100)).toBe(true);
  isWaiting.set(false);
  expect(isLong.get()).toBe(false);
});
