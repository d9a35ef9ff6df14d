import { setTimeout as delay } from "node:timers/promises";
import type { Context } from "./context";
import { DAY, MINUTE } from "./time";

const SWEEP_EVERY = 5 * MINUTE;
/** Nobody comes for this long only where the server was off, or the clock has leapt ahead. */
const LONGEST_ABSENCE = 3 * DAY;
/** In milliseconds. Hundreds of thousands of rows may run out together, and everybody waits while some are deleted. */
const REST = 100;
/** In which a clock is put right, and phones fetch what waited while the server was off. */
const ROUNDS_OF_GRACE = DAY / SWEEP_EVERY;

/** Clears out what has expired. */
export function startSweeper({ settings, store, events }: Context) {
  const { mediaLifeMs, reportFault } = settings;
  const graceSince = (time: number) => (Date.now() - time > LONGEST_ABSENCE ? ROUNDS_OF_GRACE : 0);
  const last = store.rounds.last();
  let grace = Math.max(last.grace, graceSince(last.at));
  const expired = [
    sweepStore,
    releaseHeld,
    () => store.files.removeExpired(mediaLifeMs, (awaited) => events.emit("filesExpired", awaited)),
  ];
  /** The clock may still be ahead at the next start, and phones have been here by then. */
  const noteRound = () => store.rounds.note({ at: Date.now(), grace });
  /** Makes space even on a disk so full that nothing can be written down. */
  const forgotten = [store.files.removeForgotten, store.backupObjects.removeForgotten];

  async function releaseHeld(): Promise<void> {
    const next = store.fileClaims.releaseHeld;
    for (let files = next(); files.length > 0 && !isStopped; files = next()) {
      await store.files.removeUnclaimed(files);
    }
  }

  async function sweepStore(): Promise<void> {
    while (store.sweep() && !isStopped) await delay(REST, undefined, { ref: false });
  }

  async function sweep(): Promise<void> {
    const isTimeKnown = grace === 0;
    if (!isTimeKnown) grace -= 1;
    for (const step of [noteRound, ...(isTimeKnown ? expired : []), ...forgotten]) {
      if (isStopped) return;
      try {
        await step();
      } catch (error) {
        if (!isStopped) reportFault("Clearing out what has expired", error);
      }
    }
  }

  let isStopped = false;
  let swept = Promise.resolve();
  let lastRound = Date.now();
  const rounds = setInterval(() => {
    const hasLeapt = Date.now() - lastRound > 2 * SWEEP_EVERY;
    grace = Math.max(grace, graceSince(lastRound));
    lastRound = Date.now();
    // A clock that is wrong for a moment would make everything look expired.
    if (!hasLeapt) swept = swept.then(sweep);
  }, SWEEP_EVERY);

  return {
    /** Resolves once the round that is under way has ended. */
    stop(): Promise<void> {
      clearInterval(rounds);
      isStopped = true;
      return swept;
    },
  };
}
