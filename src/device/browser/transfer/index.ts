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
import { createSpare } from "../spareWorker";
import { onWorkerFailure } from "../workerFailures";

/** What a worker leaves behind is freed only with the worker, so each does this much and ends. */
const CHUNKS_PER_WORKER = 64;

/** Its script is fetched at first use, over a line that may have died. */
const START_DEADLINE_MS = 30_000;
const SPARE_LIFE_MS = 10_000;

export type Task = Stretch | DownloadJob;
export type Failure = { reason: TransferFailure } | { name: string; message: string };
export type Report = "started" | { share: number } | { failure: Failure | undefined };

function errorOf(failure: Failure): Error {
  return "reason" in failure
    ? new TransferError(failure.reason)
    : new DOMException(failure.message, failure.name);
}

/** Starts a worker now, for one task. */
function startWorker() {
  const worker = new Worker(new URL("./transfer.worker.ts", import.meta.url), { type: "module" });
  let hear = (_share: number) => {};
  let hasFailed = false;
  let overdue: ReturnType<typeof setTimeout>;
  const answer = new Promise<Failure | undefined>((resolve) => {
    overdue = setTimeout(() => resolve({ reason: "stalled" }), START_DEADLINE_MS);
    onWorkerFailure(worker, () => resolve({ reason: "broken" }));
    worker.onmessage = ({ data }: MessageEvent<Report>) => {
      if (data === "started") clearTimeout(overdue);
      else if ("share" in data) hear(data.share);
      else resolve(data.failure);
    };
  });

  void answer.then((failure) => {
    hasFailed = failure !== undefined;
  });

  function end(): void {
    clearTimeout(overdue);
    worker.terminate();
  }

  async function perform(task: Task, { signal, onProgress }: Following): Promise<void> {
    // It is asked to stop, never just ended: its file would stay locked for a while.
    const stop = () => worker.postMessage("stop");
    signal.addEventListener("abort", stop);
    try {
      signal.throwIfAborted();
      hear = onProgress;
      worker.postMessage({ ...task, to: confine(task.to) });
      const failure = await answer;
      signal.throwIfAborted();
      if (failure) throw errorOf(failure);
    } finally {
      signal.removeEventListener("abort", stop);
      end();
    }
  }
  return { perform, end, hasFailed: () => hasFailed };
}

const workers = createSpare(startWorker, SPARE_LIFE_MS);

const convert = (direction: Direction) => async (job: CipherJob, following: Following) => {
  const chunks = chunksIn(job.content.size, direction, job.chunkBytes);
  let next: ReturnType<typeof startWorker> | undefined = workers.take();
  try {
    for (let first = 0; next; first += CHUNKS_PER_WORKER) {
      const worker = next;
      const done = Math.min(chunks, first + CHUNKS_PER_WORKER);
      // It gets ready while this one works.
      next = done < chunks ? startWorker() : undefined;
      await worker.perform({ ...job, direction, first, count: CHUNKS_PER_WORKER }, following);
      following.onProgress(done / chunks);
    }
  } finally {
    next?.end();
  }
};

export const browserTransfers: Transfers = {
  getReady: workers.getReady,
  encryptFile: convert("encrypt"),
  decryptFile: convert("decrypt"),
  downloadFile(job, following) {
    const worker = workers.take();
    // What has been fetched is decrypted next.
    workers.getReady();
    return worker.perform(job, following);
  },
  openInVemmo: async () => "not_installed",
};
