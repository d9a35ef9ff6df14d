/** Does one task, straight into its file. */
import { nameOf, parentOf } from "../../shared/files";
import { fetchInto } from "../../transfer/fetchInto";
import { chunksIn, convertStretch, type Sink } from "../../transfer/fileFormat";
import { TransferError } from "../../transfer/types";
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
  try {
    if ("url" in task || task.first === 0) access.truncate(0);
    await ("url" in task
      ? sayingAlive(fetchInto(task, write, { signal, onProgress: (share) => report({ share }) }))
      : convertStretch(task, write));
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
