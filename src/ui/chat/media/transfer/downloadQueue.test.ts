/*
 * Drives the download queue with fake timers and jobs that the tests end, fail or keep alive by
 * hand. `bench` records the order in which jobs start, and advancing the clock by 0 lets the
 * queue's pending promises settle before the next check.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ExpectedError } from "@/wire/expected";
import { createDownloadQueue } from "./downloadQueue";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function bench() {
  const queue = createDownloadQueue();
  const started: string[] = [];
  const jobs = new Map<string, { end(): void; fail(error: Error): void; keepAlive(): void }>();
  const add = (id: string, order: number) =>
    queue.enqueue({
      id,
      order,
      run: (keepAlive) =>
        new Promise<void>((end, fail) => {
          started.push(id);
          jobs.set(id, { end, fail, keepAlive });
        }),
    });
  return { queue, started, jobs, add };
}

test("files come one at a time, oldest first, each once, and past a failure", async () => {
  const { queue, started, jobs, add } = bench();
  const onIdle = vi.fn();
  queue.onIdle(onIdle);
  add("running", 5);
  for (const [id, order] of Object.entries({ late: 9, left: 2, early: 1 })) add(id, order);
  add("running", 5);
  add("late", 9);
  queue.remove("left");
  // The first job already holds the queue, which is why order 1 can't overtake its 5. Its `run` is
  // called a microtask later, so nothing has started yet.
  expect(started).toEqual([]);

  await vi.advanceTimersByTimeAsync(0);
  expect(started).toEqual(["running"]);
  jobs.get("running")?.fail(new ExpectedError("No line"));
  await vi.advanceTimersByTimeAsync(0);
  jobs.get("early")?.end();
  await vi.advanceTimersByTimeAsync(0);
  // "late" still runs here; the callback is due only once no job is left.
  expect(onIdle).not.toHaveBeenCalled();
  jobs.get("late")?.end();
  await vi.advanceTimersByTimeAsync(0);
  expect(started).toEqual(["running", "early", "late"]);
  expect(onIdle).toHaveBeenCalledOnce();
});

test("a download that moves keeps the queue, and a silent one gives it up", async () => {
  const { started, jobs, add } = bench();
  add("slow", 1);
  add("next", 2);
  await vi.advanceTimersByTimeAsync(14_000);
  jobs.get("slow")?.keepAlive();
  await vi.advanceTimersByTimeAsync(14_000);
  expect(started).toEqual(["slow"]);
  // The sign of life at 14 s restarted the 15 s limit, so it ends at 29 s. The clock now reads
  // 29.1 s, and "next" starts though "slow" never ended.
  await vi.advanceTimersByTimeAsync(1100);
  expect(started).toEqual(["slow", "next"]);
});
