import { setImmediate as nextRound } from "node:timers/promises";

/** Requests go on when their senders have hung up, and need the store until they end. */
export function createUnderWay() {
  const running = new Set<Promise<unknown>>();

  return {
    follow<Result>(work: Promise<Result>): Promise<Result> {
      const forget = () => running.delete(work);
      running.add(work);
      work.then(forget, forget);
      return work;
    },

    /** Resolves once nothing is under way. */
    async settled(): Promise<void> {
      do {
        await Promise.allSettled(running);
        // Lets requests that were just admitted begin, so that they count.
        await nextRound();
      } while (running.size > 0);
    },
  };
}

export type UnderWay = ReturnType<typeof createUnderWay>;
