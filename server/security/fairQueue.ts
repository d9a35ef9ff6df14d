import { createWaitingLine } from "./waitingLine";

/** Runs `lanes` tasks at a time. Keys take turns, so one with much to do holds nobody else up. */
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
    async run<Result>(key: string, task: () => Promise<Result>): Promise<Result> {
      await new Promise<void>((start) => {
        line.add([key], start);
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
