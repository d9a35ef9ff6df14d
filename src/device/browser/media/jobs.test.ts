/*
 * Checks the time limit of `runJob` with a bare object as worker, whose `report` plays the
 * worker's answers.
 */
import { afterEach, expect, test, vi } from "vitest";
import { runJob } from "./jobs";

afterEach(() => vi.useRealTimers());

function startWorker() {
  const worker = { postMessage() {}, terminate() {}, onmessage: null } as unknown as Worker;
  const report = (data: object) => worker.onmessage?.(new MessageEvent("message", { data }));
  return { worker, report };
}

test("a decoder that hangs is given up, but not one that slept with its phone", async () => {
  vi.useFakeTimers({ now: 0 });
  const { worker, report } = startWorker();
  const done = runJob(worker, {}, (answer) => answer);
  // Moves the clock ten minutes without running a timer, as sleep does.
  vi.setSystemTime(600_000);
  vi.advanceTimersByTime(60_000);
  report({ answer: "a smaller video" });
  expect(await done).toBe("a smaller video");

  // The expectation is attached before time advances, so the rejection never goes unhandled.
  const hanging = expect(runJob(startWorker().worker, {}, () => {})).rejects.toThrow("hangs");
  vi.advanceTimersByTime(60_000);
  await hanging;
});
