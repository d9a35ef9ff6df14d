interface Started {
  /** The worker ended by itself, so it can't be given a task any more. */
  hasFailed(): boolean;
  end(): void;
}

/**
 * Workers take a while to start. So one may be started before its task is there, and one that is
 * done may be given back for the next task. Either waits for `lifeMs` at most.
 */
export function createSpare<Worker extends Started>(start: () => Worker, lifeMs: number) {
  const spares: Worker[] = [];
  let expiry: ReturnType<typeof setTimeout>;

  function keep(worker: Worker): void {
    spares.push(worker);
    clearTimeout(expiry);
    expiry = setTimeout(() => {
      for (const spare of spares.splice(0)) spare.end();
    }, lifeMs);
  }

  function take(): Worker {
    for (let spare = spares.pop(); spare; spare = spares.pop()) {
      if (!spare.hasFailed()) return spare;
      spare.end();
    }
    return start();
  }

  return { take, giveBack: keep, getReady: () => keep(take()) };
}
