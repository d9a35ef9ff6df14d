/** Reads what grows with the friends and chats beside the page, which has somebody to answer meanwhile. */
import { onWorkerFailure } from "../workerFailures";
import type { Pack } from "./packs";

/** A phone short of memory ends a worker without a word. One that is only slow would have the page do it all again. */
const SILENCE_MS = 10_000;

/** Undefined when the page has to read them itself, as on a first visit, whose line has better things to carry. */
export function readLaterAside(): Promise<Pack[] | undefined> {
  if (!navigator.serviceWorker?.controller) return Promise.resolve(undefined);
  return new Promise((resolve) => {
    const worker = new Worker(new URL("./laterSettings.worker.ts", import.meta.url), {
      type: "module",
    });
    function end(packs?: Pack[]): void {
      clearTimeout(timer);
      worker.terminate();
      resolve(packs);
    }
    const timer = setTimeout(end, SILENCE_MS);
    worker.onmessage = ({ data }: MessageEvent<Pack[]>) => end(data);
    onWorkerFailure(worker, () => end());
  });
}
