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

/** The app's files in the browser's private file system. */
export async function openFileStore(): Promise<FileStore> {
  await dropUnfinished();
  const write = createFileWriter();
  return {
    read,
    write: (path, content) => write({ path, content }),
    mkdir: async (folder) => void (await folderAt(folder, true)),

    async stat(path) {
      const file = await unlessMissing(read(path));
      if (file) return { isDirectory: false, size: file.size, modified: file.lastModified };
      return (await unlessMissing(folderAt(path))) && FOLDER_FACTS;
    },

    async names(path) {
      const folder = await unlessMissing(folderAt(path));
      const names: string[] = [];
      for await (const name of folder?.keys() ?? []) names.push(name);
      return names.filter((name) => !name.endsWith(UNFINISHED));
    },

    async rename(from, to) {
      const file = await (await folderAt(parentOf(from))).getFileHandle(nameOf(from));
      await file.move(await folderAt(parentOf(to)), nameOf(to));
    },

    async remove(path) {
      const folder = await unlessMissing(folderAt(parentOf(path)));
      if (folder) await unlessMissing(folder.removeEntry(nameOf(path), { recursive: true }));
    },

    async freeBytes() {
      const { quota = 0, usage = 0 } = await navigator.storage.estimate();
      return Math.max(0, quota - usage);
    },
  };
}
