import { createSilenceTimer } from "@/wire/silence";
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
import { LIFE_SILENCE_MS, onWorkerFailure } from "../workerFailures";

/** The memory that a worker uses is freed only when it ends, so each does this much and ends. */
const CHUNKS_PER_WORKER = 64;
/** Starting a worker costs more than a photo, so it takes further tasks until it has written this much. */
const LASTS_FOR_BYTES = 4 * 1024 * 1024;

/** The worker's script is fetched at first use, over a line that may have died. */
const START_DEADLINE_MS = 30_000;
const SPARE_LIFE_MS = 10_000;

export type Task = Stretch | DownloadJob;
export type Failure = { reason: TransferFailure } | { name: string; message: string };
export type Outcome = { writtenBytes: number } | { failure: Failure };
export type Report = "started" | "alive" | { share: number } | Outcome;

function errorOf(failure: Failure): Error {
  return "reason" in failure
    ? new TransferError(failure.reason)
    : new DOMException(failure.message, failure.name);
}

/** Starts a worker now, for one task after the other. */
function startWorker() {
  const worker = new Worker(new URL("./transfer.worker.ts", import.meta.url), { type: "module" });
  let hear = (_share: number) => {};
  let settle = (_outcome: Outcome) => {};
  let writtenBytes = 0;
  let breakdown: { failure: Failure } | undefined;

  function breakDown(reason: TransferFailure): void {
    breakdown ??= { failure: { reason } };
    settle(breakdown);
  }
  const overdue = setTimeout(() => breakDown("stalled"), START_DEADLINE_MS);
  const life = createSilenceTimer(LIFE_SILENCE_MS, () => breakDown("stalled"));
  onWorkerFailure(worker, () => breakDown("broken"));
  worker.onmessage = ({ data }: MessageEvent<Report>) => {
    if (data === "started") clearTimeout(overdue);
    else if (data === "alive") life.restart();
    else if ("share" in data) hear(data.share);
    else settle(data);
  };

  function end(): void {
    clearTimeout(overdue);
    worker.terminate();
  }

  async function perform(task: Task, { signal, onProgress }: Following): Promise<void> {
    // It is asked to stop, never just ended: its file would stay locked for a while.
    const stop = () => worker.postMessage("stop");
    signal.addEventListener("abort", stop);
    // One worker's chunks take a second. A download may take any time, and watches its line itself: its worker only has
    // to live.
    life.restart();
    try {
      signal.throwIfAborted();
      hear = onProgress;
      const answer = new Promise<Outcome>((resolve) => {
        settle = resolve;
      });
      worker.postMessage({ ...task, to: confine(task.to) });
      const outcome = breakdown ?? (await answer);
      signal.throwIfAborted();
      if ("failure" in outcome) throw errorOf(outcome.failure);
      writtenBytes += outcome.writtenBytes;
    } catch (error) {
      end();
      throw error;
    } finally {
      life.stop();
      signal.removeEventListener("abort", stop);
    }
    if (writtenBytes < LASTS_FOR_BYTES) workers.giveBack(self);
    else end();
  }
  const self = { perform, end, hasFailed: () => breakdown !== undefined };
  return self;
}

const workers = createSpare(startWorker, SPARE_LIFE_MS);

const convert = (direction: Direction) => async (job: CipherJob, following: Following) => {
  const chunks = chunksIn(job.content.size, direction, job.chunkBytes);
  let next: ReturnType<typeof startWorker> | undefined = workers.take();
  try {
    for (let first = 0; next; first += CHUNKS_PER_WORKER) {
      const worker = next;
      const done = Math.min(chunks, first + CHUNKS_PER_WORKER);
      // The next worker gets ready while this one works.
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
