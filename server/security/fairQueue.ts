import { Refusal } from "../refusal";
import { createWaitingLine } from "./waitingLine";
import type { Waits } from "./waits";

export interface Waiting {
  start(): void;
  refuse(): void;
}

interface Line {
  size(): number;
  add(path: string[], task: Waiting): void;
  remove(path: string[], task: Waiting): boolean;
  takeFirst(): Waiting | undefined;
  takeFromLargest?(): Waiting | undefined;
}

/**
 * Runs `lanes` tasks at a time. The paths under which they wait take turns, as in the waiting line. When `isTooLong`
 * for so many, whoever has most waiting loses his newest.
 */
export function createFairQueue(
  lanes: number,
  isTooLong = (_size: number) => false,
  line: Line = createWaitingLine<Waiting>(),
) {
  let running = 0;

  function startNext(): void {
    const next = running < lanes ? line.takeFirst() : undefined;
    if (!next) return;
    running += 1;
    next.start();
  }

  const turnOf = (path: string[], waits: Waits | undefined) =>
    new Promise<void>((resolve, reject) => {
      const waiting = {
        start(): void {
          end?.();
          resolve();
        },
        refuse(): void {
          end?.();
          reject(new Refusal("server_busy"));
        },
      };
      const end = waits?.begin(() => {
        if (line.remove(path, waiting)) waiting.refuse();
      });
      line.add(path, waiting);
      if (isTooLong(line.size())) line.takeFromLargest?.()?.refuse();
      startNext();
    });

  return {
    isIdle: () => running === 0 && line.size() === 0,
    /** What runs goes on. */
    refuseWaiting(): void {
      while (line.size() > 0) line.takeFirst()?.refuse();
    },

    /** With `waits`, the task can be refused as long as it hasn't begun. */
    async run<Result>(path: string[], task: () => Promise<Result>, waits?: Waits): Promise<Result> {
      await turnOf(path, waits);
      try {
        return await task();
      } finally {
        running -= 1;
        startNext();
      }
    },
  };
}

export type FairQueue = ReturnType<typeof createFairQueue>;
