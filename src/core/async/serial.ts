export { createKeyedQueue } from "@/wire/keyedQueue";

/** Callers that ask for a key while its task runs share that run's outcome. */
export function createSharedRuns<T>(): (key: string, task: () => Promise<T>) => Promise<T> {
  const running = new Map<string, Promise<T>>();
  return (key, task) => {
    const run = running.get(key) ?? task().finally(() => running.delete(key));
    running.set(key, run);
    return run;
  };
}
