/** Runs the tasks of one key one after the other, and different keys side by side. */
export function createKeyedQueue(): <T>(key: string, task: () => Promise<T>) => Promise<T> {
  const tails = new Map<string, Promise<unknown>>();
  return (key, task) => {
    const result = tails.get(key)?.then(task) ?? (async () => task())();
    const release = () => {
      if (tails.get(key) === tail) tails.delete(key);
    };
    const tail: Promise<unknown> = result.then(release, release);
    tails.set(key, tail);
    return result;
  };
}

/** Callers that ask for a key while its task runs share that run's outcome. */
export function createSharedRuns<T>(): (key: string, task: () => Promise<T>) => Promise<T> {
  const running = new Map<string, Promise<T>>();
  return (key, task) => {
    const run = running.get(key) ?? task().finally(() => running.delete(key));
    running.set(key, run);
    return run;
  };
}
