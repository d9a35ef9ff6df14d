import { inBackground, logFailure } from "@/core/debugLog";
import { createSilenceTimer } from "@/wire/silence";

export interface DownloadJob {
  id: string;
  /** The lowest goes first; equals go in the order they came. */
  order: number;
  /** `keepAlive` says that the download still moves. */
  run(keepAlive: () => void): Promise<unknown>;
}

/** A job that is silent this long goes on by itself, and the next one starts beside it. */
const SILENCE_MS = 15_000;

function runUntilSilent(job: DownloadJob): Promise<void> {
  return new Promise((resolve) => {
    const silence = createSilenceTimer(SILENCE_MS, resolve);
    silence.restart();
    const downloading = Promise.resolve()
      .then(() => job.run(silence.restart))
      .finally(() => {
        silence.stop();
        resolve();
      });
    inBackground("Downloading unasked", downloading);
  });
}

export function createDownloadQueue() {
  let waiting: DownloadJob[] = [];
  let running: string | undefined;
  const idleCallbacks = new Set<() => void>();

  function tellIdle(): void {
    for (const callback of [...idleCallbacks]) {
      try {
        callback();
      } catch (error) {
        logFailure("Looking for more to download", error);
      }
    }
  }

  async function work(): Promise<void> {
    for (let job = waiting.shift(); job; job = waiting.shift()) {
      running = job.id;
      await runUntilSilent(job);
    }
    running = undefined;
    tellIdle();
  }

  return {
    enqueue(job: DownloadJob): void {
      if (job.id === running || waiting.some(({ id }) => id === job.id)) return;
      waiting = [...waiting, job].sort((one, other) => one.order - other.order);
      if (running === undefined) void work();
    },
    /** Takes a waiting job out. A job that runs goes on. */
    remove(id: string): void {
      waiting = waiting.filter((job) => job.id !== id);
    },
    onIdle(callback: () => void): () => void {
      idleCallbacks.add(callback);
      return () => idleCallbacks.delete(callback);
    },
  };
}

/** What downloads by itself, of all chats: one file at a time. A tap runs beside it. */
export const mediaDownloadQueue = createDownloadQueue();
