/*
 * Checks on fake time that pauses use up none of a countdown.
 */
import { afterEach, expect, test, vi } from "vitest";
import { createPausable } from "./pausable";

afterEach(() => vi.useRealTimers());

test("however often it is paused, it lasts as long in all", () => {
  vi.useFakeTimers();
  const onOver = vi.fn();
  const goOn = createPausable(5000, onOver);
  for (const ms of [2000, 2999]) {
    const pause = goOn();
    vi.advanceTimersByTime(ms);
    pause();
    // Longer than the full 5000 ms, so a timer left running by the pause would fire.
    vi.advanceTimersByTime(60_000);
  }
  expect(onOver).not.toHaveBeenCalled();
  goOn();
  // 5000 - 2000 - 2999 leaves 1 ms.
  vi.advanceTimersByTime(1);
  expect(onOver).toHaveBeenCalledOnce();
});
