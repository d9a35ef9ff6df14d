/** Runs `lanes` tasks at a time. Keys take turns, so one with much to do holds nobody else up. */
export function createFairQueue(lanes: number) {
  /** The tasks that wait for each key, in the order of the keys' turns. */
  const lines = new Map<string, (() => void)[]>();
  let running = 0;

  function startNext(): void {
    const [first] = lines;
    if (!first || running >= lanes) return;
    const [key, [start, ...rest]] = first;
    lines.delete(key);
    if (rest.length > 0) lines.set(key, rest);
    running += 1;
    start?.();
  }

  return {
    waitingFor: (key: string) => lines.get(key)?.length ?? 0,
    /** How many keys would be waiting if `key` were. */
    keysWith: (key: string) => lines.size + (lines.has(key) ? 0 : 1),

    async run<Result>(key: string, task: () => Promise<Result>): Promise<Result> {
      await new Promise<void>((start) => {
        lines.set(key, [...(lines.get(key) ?? []), start]);
        startNext();
      });
      try {
        return await task();
      } finally {
        running -= 1;
        startNext();
      }
    },
  };
}
