import { nameOf, parentOf } from "../../shared/files";
import { raiseFailures, sayingAlive } from "../workerFailures";
import type { WriteRequest, WriterReport } from "./fileWriter";
import { folderAt, unfinishedFolder } from "./folders";
import { type SyncAccess, writeAll } from "./syncFile";

const PIECE_BYTES = 1024 * 1024;
/** The most that `getRandomValues` fills in one call. */
const NOISE_BYTES = 65_536;

/** What `fill` has written is on the disk when this resolves. */
async function change(
  file: FileSystemFileHandle,
  fill: (access: SyncAccess) => void | Promise<void>,
): Promise<void> {
  const access = await file.createSyncAccessHandle();
  try {
    await fill(access);
    access.flush();
  } finally {
    access.close();
  }
}

async function copyInto(access: SyncAccess, content: Blob): Promise<void> {
  for (let at = 0; at < content.size; at += PIECE_BYTES) {
    const piece = await content.slice(at, at + PIECE_BYTES).arrayBuffer();
    writeAll(access, new Uint8Array(piece), at);
  }
}

/** A sync handle writes in place, so the file is made aside and takes its name once it is whole. */
async function write(path: string, content: Blob): Promise<void> {
  const aside = await unfinishedFolder();
  const name = crypto.randomUUID();
  try {
    const file = await aside.getFileHandle(name, { create: true });
    await change(file, (access) => copyInto(access, content));
    await file.move(await folderAt(parentOf(path), true), nameOf(path));
  } catch (error) {
    await Promise.allSettled([aside.removeEntry(name)]);
    throw error;
  }
}

/** In place: a new file of that name would leave the old bytes on the disk. */
async function overwrite(path: string, from: number, to: number): Promise<void> {
  const file = await (await folderAt(parentOf(path))).getFileHandle(nameOf(path));
  const noise = crypto.getRandomValues(new Uint8Array(NOISE_BYTES));
  await change(file, (access) => {
    for (let at = from; at < to; at += NOISE_BYTES) {
      writeAll(access, noise.subarray(0, to - at), at);
    }
  });
}

async function carryOut(request: WriteRequest): Promise<WriterReport> {
  if ("content" in request) await write(request.path, request.content);
  else await overwrite(request.path, request.from, request.to);
  return "written";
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
  lastWrite = lastWrite.then(async () => report(await sayingAlive(carryOut(data)).catch(describe)));
});
