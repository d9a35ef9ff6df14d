/**
 * A browser tells the page when a worker's script didn't load or threw. The rest would pass in silence,
 * and whoever waits for the answer would wait for ever. A phone that is short of memory tells nobody
 * which worker it has ended, so one whose work may take any time says now and then that it lives.
 */

/** The page's half: a worker that has said nothing for so long is gone. */
export const LIFE_SILENCE_MS = 60_000;
const SIGN_OF_LIFE_MS = 10_000;

/** The worker's half, around its work. */
export function sayingAlive<Result>(work: Promise<Result>): Promise<Result> {
  const signs = setInterval(() => postMessage("alive"), SIGN_OF_LIFE_MS);
  return work.finally(() => clearInterval(signs));
}

/** The page's half: the worker is of no more use. Its answers may have been lost on the way too. */
export function onWorkerFailure(worker: Worker, listener: (event: Event) => void): void {
  worker.onerror = listener;
  worker.onmessageerror = listener;
}

/** The script didn't arrive: only what the worker itself has thrown has any words. */
export const isOfLine = (event: Event): boolean =>
  !(event instanceof ErrorEvent || event instanceof MessageEvent);

/** The worker's half, for what is neither caught nor thrown, and for requests that can't be read. */
export function raiseFailures(): void {
  addEventListener("unhandledrejection", ({ reason }) => {
    throw reason;
  });
  addEventListener("messageerror", () => {
    throw new Error("A request couldn't be read.");
  });
}
