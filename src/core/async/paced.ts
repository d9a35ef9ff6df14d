import { logFailure } from "../debugLog";

export interface Pace {
  /** From the first request to the run. Later requests don't put it off. */
  delayMs?: number;
  /** From the end of one run to the start of the next. */
  pauseMs?: number;
}

export interface Paced {
  request(): void;
  /** For good: what was requested and hasn't begun never runs. */
  stop(): void;
}

/** However often it is requested, `task` runs one at a time, and once more after the last request. */
export function paced(
  what: string,
  task: () => unknown,
  { delayMs = 0, pauseMs = 0 }: Pace,
): Paced {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isRequested = false;
  let isBusy = false;
  let isStopped = false;

  function after(ms: number, next: () => unknown): void {
    isBusy = true;
    if (!isStopped) timer = setTimeout(next, ms);
  }

  function rest(): void {
    isBusy = false;
    if (isRequested) after(delayMs, run);
  }

  async function run(): Promise<void> {
    isRequested = false;
    try {
      await task();
    } catch (error) {
      logFailure(what, error);
    }
    after(pauseMs, rest);
  }

  return {
    request() {
      isRequested = true;
      if (!isBusy) rest();
    },
    stop() {
      isStopped = true;
      clearTimeout(timer);
    },
  };
}
