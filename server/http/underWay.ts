import { setMaxListeners } from "node:events";
import { setImmediate as nextRound } from "node:timers/promises";

/** Requests go on when their senders have hung up, and need the store until they end. */
export function createUnderWay() {
  const running = new Set<Promise<unknown>>();
  const stopping = new AbortController();
  setMaxListeners(0, stopping.signal);

  return {
    /** Once it is aborted, nothing more is begun, and nobody waits for outside services. */
    stopping: stopping.signal,
    end: () => stopping.abort(),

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
