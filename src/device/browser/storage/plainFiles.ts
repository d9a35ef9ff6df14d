/*
 * Reads and writes byte ranges of files in the browser's private file system by path. Only a write
 * asks for missing ones to be created.
 */
import type { PlainFiles } from "../../database/passing";
import { nameOf, parentOf } from "../../shared/files";
import { folderAt } from "./folders";
import { writeAll } from "./syncFile";

async function fileAt(path: string, create = false): Promise<FileSystemFileHandle> {
  const folder = await folderAt(parentOf(path), create);
  return folder.getFileHandle(nameOf(path), { create });
}

/** For a worker. */
export const plainFiles: PlainFiles = {
  async read(path, at, length) {
    const file = await (await fileAt(path)).getFile();
    return new Uint8Array(await file.slice(at, at + length).arrayBuffer());
  },

  async write(path, at, bytes) {
    const access = await (await fileAt(path, true)).createSyncAccessHandle();
    try {
      // A write at 0 starts the file anew, so nothing of a longer old one stays behind.
      if (at === 0) access.truncate(0);
      writeAll(access, bytes, at);
    } finally {
      // Until then the handle keeps the file locked.
      access.close();
    }
  },
};
