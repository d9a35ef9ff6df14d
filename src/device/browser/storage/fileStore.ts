import { type FileStore, FOLDER_FACTS, nameOf, parentOf } from "../../shared/files";

const ROOT = "files";
/** Chromium's name for a file that is still being written. */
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

async function folderAt(path: string, create = false): Promise<FileSystemDirectoryHandle> {
  let folder = await navigator.storage.getDirectory();
  for (const step of (ROOT + path).split("/")) {
    folder = await folder.getDirectoryHandle(step, { create });
  }
  return folder;
}

async function fileAt(path: string, create = false): Promise<FileSystemFileHandle> {
  return (await folderAt(parentOf(path))).getFileHandle(nameOf(path), { create });
}

const read = async (path: string) => (await fileAt(path)).getFile();

async function remove(path: string): Promise<void> {
  const folder = await unlessMissing(folderAt(parentOf(path)));
  if (folder) await unlessMissing(folder.removeEntry(nameOf(path), { recursive: true }));
}

async function fill(file: FileSystemFileHandle, content: Blob, append: boolean): Promise<void> {
  const position = append ? (await file.getFile()).size : 0;
  const stream = await file.createWritable({ keepExistingData: append });
  await stream.write({ type: "write", position, data: content });
  await stream.close();
}

/** The app's files in the browser's private file system. */
export const browserFileStore: FileStore = {
  read,
  remove,
  mkdir: async (folder) => void (await folderAt(folder, true)),

  async stat(path) {
    const file = await unlessMissing(read(path));
    if (file) return { isDirectory: false, size: file.size, modified: file.lastModified };
    return (await unlessMissing(folderAt(path))) && FOLDER_FACTS;
  },

  async names(path) {
    const folder = await unlessMissing(folderAt(path));
    const names: string[] = [];
    for await (const name of folder?.keys() ?? []) if (!name.endsWith(UNFINISHED)) names.push(name);
    return names;
  },

  async write(path, content, mode) {
    const existing = await unlessMissing(fileAt(path));
    const file = existing ?? (await fileAt(path, true));
    try {
      await fill(file, content, mode === "append");
    } catch (error) {
      // Left there, the empty file would pass for the real one.
      if (!existing) await remove(path);
      throw error;
    }
  },
};
