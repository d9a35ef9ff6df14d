import { nameOf, parentOf } from "../../shared/files";
import { raiseFailures, sayingAlive } from "../workerFailures";
import type { WriteRequest, WriterReport } from "./fileWriter";
import { folderAt, unfinishedFolder } from "./folders";
import { writeAll } from "./syncFile";

const PIECE_BYTES = 1024 * 1024;

async function fill(file: FileSystemFileHandle, content: Blob): Promise<void> {
  const access = await file.createSyncAccessHandle();
  try {
    for (let at = 0; at < content.size; at += PIECE_BYTES) {
      const piece = await content.slice(at, at + PIECE_BYTES).arrayBuffer();
      writeAll(access, new Uint8Array(piece), at);
    }
    access.flush();
  } finally {
    access.close();
  }
}

/** A sync handle writes in place, so the file is made aside and takes its name once it is whole. */
async function write({ path, content }: WriteRequest): Promise<WriterReport> {
  const aside = await unfinishedFolder();
  const name = crypto.randomUUID();
  try {
    const file = await aside.getFileHandle(name, { create: true });
    await fill(file, content);
    await file.move(await folderAt(parentOf(path), true), nameOf(path));
    return "written";
  } catch (error) {
    await Promise.allSettled([aside.removeEntry(name)]);
    throw error;
  }
}

const describe = (error: unknown): WriterReport =>
  error instanceof Error
    ? { name: error.name, message: error.message }
    : { name: "UnknownError", message: String(error) };

const report = (news: WriterReport) => postMessage(news);

raiseFailures();
report("started");
let lastWrite = Promise.resolve();
addEventListener("message", ({ data }: MessageEvent<WriteRequest>) => {
  lastWrite = lastWrite.then(async () => report(await sayingAlive(write(data)).catch(describe)));
});
