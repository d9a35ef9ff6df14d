import { confine } from "../../shared/files";
import { chunksIn, type Direction, type Stretch } from "../../transfer/fileFormat";
import {
  type CipherJob,
  type DownloadJob,
  type Following,
  TransferError,
  type TransferFailure,
  type Transfers,
} from "../../transfer/types";

/** What a worker leaves behind is freed only with the worker, so each does this much and ends. */
const CHUNKS_PER_WORKER = 32;

export type Task = Stretch | DownloadJob;
export type Failure = { reason: TransferFailure } | { name: string; message: string };
export type Report = { share: number } | { failure: Failure | undefined };

function errorOf(failure: Failure): Error {
  return "reason" in failure
    ? new TransferError(failure.reason)
    : new DOMException(failure.message, failure.name);
}

/** A worker is asked to stop, never just ended: its file would stay locked for a while. */
async function inFreshWorker(task: Task, { signal, onProgress }: Following): Promise<void> {
  signal.throwIfAborted();
  const worker = new Worker(new URL("./transfer.worker.ts", import.meta.url), { type: "module" });
  const stop = () => worker.postMessage("stop");
  signal.addEventListener("abort", stop);
  const failure = await new Promise<Failure | undefined>((resolve) => {
    worker.onmessage = ({ data }: MessageEvent<Report>) =>
      "share" in data ? onProgress(data.share) : resolve(data.failure);
    // Its script is fetched at first use.
    worker.onerror = () => resolve({ reason: "broken" });
    worker.postMessage({ ...task, to: confine(task.to) });
  }).finally(() => {
    signal.removeEventListener("abort", stop);
    worker.terminate();
  });
  signal.throwIfAborted();
  if (failure) throw errorOf(failure);
}

const convert = (direction: Direction) => async (job: CipherJob, following: Following) => {
  const chunks = chunksIn(job.content.size, direction);
  for (let first = 0; first < chunks; first += CHUNKS_PER_WORKER) {
    await inFreshWorker({ ...job, direction, first, count: CHUNKS_PER_WORKER }, following);
    following.onProgress(Math.min(1, (first + CHUNKS_PER_WORKER) / chunks));
  }
};

export const browserTransfers: Transfers = {
  encryptFile: convert("encrypt"),
  decryptFile: convert("decrypt"),
  downloadFile: inFreshWorker,
  openInVemmo: async () => "not_installed",
};
