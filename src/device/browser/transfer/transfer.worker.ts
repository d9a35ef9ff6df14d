/** Does one task, straight into its file. */
import { nameOf, parentOf } from "../../shared/files";
import { fetchInto } from "../../transfer/fetchInto";
import { chunksIn, convertStretch, type Sink } from "../../transfer/fileFormat";
import { type DownloadJob, TransferError } from "../../transfer/types";
import { folderAt } from "../storage/folders";
import { writeAll } from "../storage/syncFile";
import { raiseFailures, sayingAlive } from "../workerFailures";
import type { Failure, Outcome, Report, Task } from ".";

const stopping = new AbortController();

const report = (news: Report) => postMessage(news);

/** Whether a row will name the file next. A file that is encrypted here lasts only for its upload. */
function isToBeKept(task: Task): boolean {
  if ("url" in task) return true;
  const { direction, content, first, count, chunkBytes } = task;
  return direction === "decrypt" && first + count >= chunksIn(content.size, direction, chunkBytes);
}

const ROOM_PIECE_BYTES = 8 * 1024 * 1024;

/** Browsers hide how full a disk is: it shows only as a file is filled. */
async function takeRoom(bytes: number, write: Sink): Promise<void> {
  const piece = new Uint8Array(ROOM_PIECE_BYTES);
  for (let at = 0; at < bytes; at += piece.length) {
    write(piece.subarray(0, bytes - at), at);
    // Or no word to stop would come through.
    await new Promise((resolve) => setTimeout(resolve));
  }
}

async function perform(task: Task): Promise<Outcome> {
  const { signal } = stopping;
  const folder = await folderAt(parentOf(task.to), true);
  const file = await folder.getFileHandle(nameOf(task.to), { create: true });
  const access = await file.createSyncAccessHandle();
  let writtenBytes = 0;
  const write: Sink = (bytes, at) => {
    signal.throwIfAborted();
    writtenBytes += bytes.length;
    writeAll(access, bytes, at);
  };
  async function download(job: DownloadJob): Promise<void> {
    async function reserve(bytes: number): Promise<void> {
      // Refused at once where that is more than the browser lets the app store.
      access.truncate(bytes);
      if (job.hasFailed) await takeRoom(bytes, write);
    }
    const following = { signal, onProgress: (share: number) => report({ share }) };
    await sayingAlive(fetchInto(job, { write, reserve }, following));
  }
  try {
    if ("url" in task || task.first === 0) access.truncate(0);
    await ("url" in task ? download(task) : convertStretch(task, write));
    if (isToBeKept(task)) access.flush();
    return { writtenBytes };
  } finally {
    access.close();
  }
}

function describe(error: unknown): Failure {
  if (error instanceof TransferError) return { reason: error.reason };
  const { name, message } = error instanceof Error ? error : new Error(String(error));
  return { name, message };
}

addEventListener("message", async ({ data }: MessageEvent<Task | "stop">) => {
  if (data === "stop") stopping.abort();
  else report(await perform(data).catch((error) => ({ failure: describe(error) })));
});
raiseFailures();
report("started");
