import { ExpectedError } from "@/wire/expected";
import { onWorkerFailure } from "../workerFailures";

export interface WriteRequest {
  path: string;
  content: Blob;
}

export interface WriteFailure {
  name: string;
  message: string;
}

/**
 * Writes whole files, in order, through a worker: older iPhones let no page write one. The first
 * write starts the worker, and one that fails is replaced at the next.
 */
export function createFileWriter(): (request: WriteRequest) => Promise<void> {
  const waiting: { resolve(): void; reject(error: Error): void }[] = [];
  let worker: Worker | undefined;

  function spawn(): Worker {
    const spawned = new Worker(new URL("./files.worker.ts", import.meta.url), { type: "module" });
    spawned.onmessage = ({ data: failure }: MessageEvent<WriteFailure | undefined>) => {
      const write = waiting.shift();
      if (failure) write?.reject(new DOMException(failure.message, failure.name));
      else write?.resolve();
    };
    onWorkerFailure(spawned, () => {
      spawned.terminate();
      worker = undefined;
      const error = new ExpectedError("What writes the files couldn't be loaded.");
      for (const write of waiting.splice(0)) write.reject(error);
    });
    return spawned;
  }

  return (request) =>
    new Promise((resolve, reject) => {
      worker ??= spawn();
      worker.postMessage(request);
      waiting.push({ resolve, reject });
    });
}
