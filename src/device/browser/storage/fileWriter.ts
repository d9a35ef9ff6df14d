import { ExpectedError, UnreachableError } from "@/wire/expected";
import { createSilenceTimer } from "@/wire/silence";
import { isOfLine, LIFE_SILENCE_MS, onWorkerFailure } from "../workerFailures";

/** A whole file, or noise over a stretch of one. */
export type WriteRequest =
  { path: string; content: Blob } | { path: string; from: number; to: number };

export type WriterReport = "started" | "alive" | "written" | { name: string; message: string };

/** The worker's script may have to come over a line that has died, and all changes of files would wait for it. */
const START_DEADLINE_MS = 30_000;

/**
 * Writes whole files, and noise over old ones, in order, through a worker: older iPhones let no page write one. The
 * worker starts with `getReady` or the first write, and one that fails is replaced at the next.
 */
export function createFileWriter() {
  const waiting: { resolve(): void; reject(error: Error): void }[] = [];
  const life = createSilenceTimer(LIFE_SILENCE_MS, () => giveUp());
  let worker: Worker | undefined;
  let overdue: ReturnType<typeof setTimeout> | undefined;

  function giveUp({ isLines = false } = {}): void {
    clearTimeout(overdue);
    life.stop();
    worker?.terminate();
    worker = undefined;
    const error = isLines
      ? new UnreachableError("What writes the files couldn't be loaded.")
      : new ExpectedError("What writes the files doesn't answer.");
    for (const write of waiting.splice(0)) write.reject(error);
  }

  function spawn(): Worker {
    const spawned = new Worker(new URL("./files.worker.ts", import.meta.url), { type: "module" });
    overdue = setTimeout(giveUp, START_DEADLINE_MS, { isLines: true });
    spawned.onmessage = ({ data }: MessageEvent<WriterReport>) => {
      if (data === "started") return clearTimeout(overdue);
      life.restart();
      if (data === "alive") return;
      const write = waiting.shift();
      if (waiting.length === 0) life.stop();
      if (data === "written") write?.resolve();
      else write?.reject(new DOMException(data.message, data.name));
    };
    onWorkerFailure(spawned, (event) => giveUp({ isLines: isOfLine(event) }));
    return spawned;
  }

  return {
    getReady() {
      worker ??= spawn();
    },
    write: (request: WriteRequest) =>
      new Promise<void>((resolve, reject) => {
        worker ??= spawn();
        worker.postMessage(request);
        waiting.push({ resolve, reject });
        life.restart();
      }),
  };
}
