import { createWaitingLine } from "./waitingLine";

/** Runs `lanes` tasks at a time. The paths under which they wait take turns, as in the waiting line. */
export function createFairQueue(lanes: number) {
  const line = createWaitingLine<() => void>();
  let running = 0;

  function startNext(): void {
    const start = running < lanes ? line.takeFirst() : undefined;
    if (!start) return;
    running += 1;
    start();
  }

  return {
    async run<Result>(path: string[], task: () => Promise<Result>): Promise<Result> {
      await new Promise<void>((start) => {
        line.add(path, start);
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
