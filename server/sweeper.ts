import type { Context } from "./context";
import { MINUTE } from "./time";

const SWEEP_EVERY = 5 * MINUTE;

/** Clears out what has expired. */
export function startSweeper({ settings, store, events }: Context) {
  const { mediaLifeMs, reportFault } = settings;
  /** The last two make room even on a disk so full that nothing can be written down. */
  const clearings = [
    () => store.sweep(),
    () => store.files.removeExpired(mediaLifeMs, (awaited) => events.emit("filesExpired", awaited)),
    store.files.removeForgotten,
    store.backupObjects.removeForgotten,
  ];

  async function sweep(): Promise<void> {
    for (const clear of clearings) {
      try {
        await clear();
      } catch (error) {
        reportFault("Clearing out what has expired", error);
      }
    }
  }

  let swept = Promise.resolve();
  let lastRound = Date.now();
  const rounds = setInterval(() => {
    const hasLeapt = Date.now() - lastRound > 2 * SWEEP_EVERY;
    lastRound = Date.now();
    // A clock that is wrong for a moment would make everything look expired.
    if (!hasLeapt) swept = swept.then(sweep);
  }, SWEEP_EVERY);

  return {
    /** Resolves once the round that is under way has ended. */
    stop(): Promise<void> {
      clearInterval(rounds);
      return swept;
    },
  };
}
