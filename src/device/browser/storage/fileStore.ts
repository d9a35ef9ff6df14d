/*
 * Serves the app's files out of the browser's private file system. A file's path is split into
 * folder and name, and `folderAt` gives the folder's handle. Lookups, moves and removals work on
 * such handles here, while whole files and noise over old ones go to the writer's worker. For what
 * isn't there, `read` and `rename` reject; the other lookups and the removals don't.
 */
import { type FileStore, FOLDER_FACTS, nameOf, parentOf } from "../../shared/files";
import { createFileWriter } from "./fileWriter";
import { dropUnfinished, folderAt } from "./folders";

/** Chromium's name for a file that a kill cut short, while pages still wrote files themselves. */
const UNFINISHED = ".crswap";

const isNamed = (error: unknown, name: string) =>
  error instanceof DOMException && error.name === name;

async function unlessMissing<T>(work: Promise<T>): Promise<T | undefined> {
  try {
    return await work;
  } catch (error) {
    if (isNamed(error, "NotFoundError") || isNamed(error, "TypeMismatchError")) return undefined;
    throw error;
  }
}

async function read(path: string): Promise<File> {
  const folder = await folderAt(parentOf(path));
  return (await folder.getFileHandle(nameOf(path))).getFile();
}

/** Looks for many files, and opens each of their folders once: every step is a trip to the browser. */
function openFinder() {
  const folders = new Map<string, Promise<FileSystemDirectoryHandle | undefined>>();
  return async (path: string) => {
    const above = parentOf(path);
    const opened = folders.get(above) ?? unlessMissing(folderAt(above));
    // Stored before anything is awaited, so that paths looked up together share one opening: 20
    // photos of one folder open it once.
    folders.set(above, opened);
    const folder = await opened;
    const file = folder && (await unlessMissing(folder.getFileHandle(nameOf(path))));
    return file && { folder, file };
  };
}

/** The app's files in the browser's private file system. */
export async function openFileStore(): Promise<FileStore> {
  // This has to end before the writer exists, whose worker makes its half files in the very folder
  // that is removed here.
  await dropUnfinished();
  const writer = createFileWriter();
  return {
    read,
    getReady: writer.getReady,
    write: (path, content) => writer.write({ path, content }),
    mkdir: async (folder) => void (await folderAt(folder, true)),

    async stat(path) {
      const folder = await unlessMissing(folderAt(parentOf(path)));
      try {
        const file = await (await folder?.getFileHandle(nameOf(path)))?.getFile();
        return file && { isDirectory: false, size: file.size, modified: file.lastModified };
      } catch (error) {
        // A parent that is missing or no folder has already become undefined, so a mismatch here
        // tells that the name itself is a folder's.
        if (isNamed(error, "TypeMismatchError")) return FOLDER_FACTS;
        if (isNamed(error, "NotFoundError")) return undefined;
        throw error;
      }
    },

    async names(path) {
      const names: string[] = [];
      async function collect(): Promise<void> {
        for await (const name of (await folderAt(path)).keys()) names.push(name);
      }
      await unlessMissing(collect());
      return names.filter((name) => !name.endsWith(UNFINISHED));
    },

    async rename(from, to) {
      const file = await (await folderAt(parentOf(from))).getFileHandle(nameOf(from));
      await file.move(await folderAt(parentOf(to)), nameOf(to));
    },

    async overwrite(path, from, to) {
      // The writer rejects with a DOMException under the name the worker saw, so a file that is
      // gone counts as done.
      await unlessMissing(writer.write({ path, from, to }));
    },

    async remove(path) {
      const folder = await unlessMissing(folderAt(parentOf(path)));
      if (folder) await unlessMissing(folder.removeEntry(nameOf(path), { recursive: true }));
    },

    async removeFiles(paths) {
      const find = openFinder();
      const outcomes = await Promise.allSettled(
        paths.map(async (path) => {
          const found = await find(path);
          if (found) await unlessMissing(found.folder.removeEntry(nameOf(path)));
        }),
      );
      // Thrown after all removals have settled, so none is still under way when the caller hears
      // of the first failure.
      for (const outcome of outcomes) if (outcome.status === "rejected") throw outcome.reason;
    },

    async sizeOfFiles(paths) {
      const find = openFinder();
      const sizes = await Promise.allSettled(
        paths.map(async (path) => (await (await find(path))?.file.getFile())?.size ?? 0),
      );
      // A file that is gone or can't be read counts 0: 300 bytes, a lost file and 200 bytes make
      // 500.
      return sizes.reduce((sum, it) => sum + (it.status === "fulfilled" ? it.value : 0), 0);
    },

    async freeBytes() {
      const { quota = 0, usage = 0 } = await navigator.storage.estimate();
      return Math.max(0, quota - usage);
    },
  };
}
