/*
 * Checks that steps which begin to wait at different times are let go together, by the one limit
 * of their start.
 */
import { expect, test, vi } from "vitest";
import { setPinLockShown } from "@/core/appLock";
import { beginStart } from "@/core/state/startedUp";
import { noteActivity } from "@/core/time/idle";
import { nobodyWaits } from "./nobodyWaits";

vi.mock("../firstScreen", () => ({ async firstScreenShown() {} }));

test("whoever keeps tapping at the lock holds up all steps of a start for five seconds together", async () => {
  vi.useFakeTimers();
  setPinLockShown(true);
  const tapFor = async (seconds: number) => {
    for (let tap = 0; tap < 2 * seconds; tap++) {
      noteActivity();
      await vi.advanceTimersByTimeAsync(500);
    }
  };
  // The second round is a new start, for which the limit has to count from zero again.
  for (const _start of [1, 2]) {
    beginStart();
    const [engines, line] = [vi.fn(), vi.fn()];
    void nobodyWaits().then(engines);
    await tapFor(4);
    expect(engines).not.toHaveBeenCalled();
    // This step waits for one second only: 4 s and 1 s make up the 5000 ms that began with the
    // first step.
    void nobodyWaits().then(line);
    await tapFor(1);
    expect(engines).toHaveBeenCalled();
    expect(line).toHaveBeenCalled();
  }
});
