import { nameOf, parentOf } from "../../shared/files";
import { raiseFailures } from "../workerFailures";
import type { WriteFailure, WriteRequest } from "./fileWriter";
import { folderAt, unfinishedFolder } from "./folders";

/** What a worker's file handle offers beyond a page's, which is all that the DOM's types know. */
declare global {
  interface FileSystemFileHandle {
    createSyncAccessHandle(): Promise<{
      write(bytes: Uint8Array, options: { at: number }): number;
      truncate(size: number): void;
      flush(): void;
      close(): void;
    }>;
    move(folder: FileSystemDirectoryHandle, name: string): Promise<void>;
  }
}

const PIECE_BYTES = 1024 * 1024;

async function fill(file: FileSystemFileHandle, content: Blob): Promise<void> {
  const access = await file.createSyncAccessHandle();
  try {
    for (let at = 0; at < content.size; at += PIECE_BYTES) {
      const piece = new Uint8Array(await content.slice(at, at + PIECE_BYTES).arrayBuffer());
      // Not every browser throws on a full disk: some only write less.
      if (access.write(piece, { at }) !== piece.length) {
        throw new DOMException("The disk is full.", "QuotaExceededError");
      }
    }
    access.flush();
  } finally {
    access.close();
  }
}

/** A sync handle writes in place, so the file is made aside and takes its name once it is whole. */
async function write({ path, content }: WriteRequest): Promise<void> {
  const aside = await unfinishedFolder();
  const name = crypto.randomUUID();
  try {
    const file = await aside.getFileHandle(name, { create: true });
    await fill(file, content);
    await file.move(await folderAt(parentOf(path), true), nameOf(path));
  } catch (error) {
    await Promise.allSettled([aside.removeEntry(name)]);
    throw error;
  }
}

const describe = (error: unknown): WriteFailure =>
  error instanceof Error
    ? { name: error.name, message: error.message }
    : { name: "UnknownError", message: String(error) };

raiseFailures();
let lastWrite = Promise.resolve();
addEventListener("message", ({ data }: MessageEvent<WriteRequest>) => {
  lastWrite = lastWrite.then(async () => postMessage(await write(data).catch(describe)));
});
