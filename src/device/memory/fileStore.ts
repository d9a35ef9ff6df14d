/*
 * Keeps files in the map of a `Disk`, by their whole path, where an entry without content is a
 * folder. Failures carry the names of the browser's own errors, such as "NotFoundError".
 */
import { type FileStore, FOLDER_FACTS, nameOf, parentOf } from "../shared/files";
import { type Disk, requireRoom } from "./disk";

const wrongKind = () => new DOMException("A file or folder is in the way.", "TypeMismatchError");

export function createMemoryFileStore(disk: Disk): FileStore {
  const { files } = disk;
  return {
    async stat(path) {
      const entry = files.get(path);
      if (!entry?.content) return entry && FOLDER_FACTS;
      return { isDirectory: false, size: entry.content.size, modified: entry.modified };
    },
    names: async (folder) =>
      [...files.keys()].filter((path) => parentOf(path) === folder).map(nameOf),
    async mkdir(folder) {
      // Looks at the whole way up before anything is stored, so a file in the way leaves no half
      // of the folders behind.
      for (let path = folder; path; path = parentOf(path)) {
        if (files.get(path)?.content) throw wrongKind();
      }
      for (let path = folder; path; path = parentOf(path)) files.set(path, { modified: 0 });
    },
    async read(path) {
      const content = files.get(path)?.content;
      if (!content) throw new DOMException("There is no such file.", "NotFoundError");
      return content;
    },
    getReady() {},
    async write(path, content) {
      // Checked first, so a full disk leaves the old content in place.
      requireRoom(disk);
      files.set(path, { content, modified: Date.now() });
    },
    async rename(from, to) {
      const file = files.get(from);
      if (!file?.content) throw new DOMException("There is no such file.", "NotFoundError");
      // Deleted before it is set, so that renaming a file to its own path keeps it.
      files.delete(from);
      files.set(to, file);
    },
    // Replaces the bytes from `from` up to `to` with noise, even on a full disk. Of 10 bytes, 2 to
    // 5 leaves 2 old, 3 new and 5 old ones.
    async overwrite(path, from, to) {
      const file = files.get(path);
      if (!file?.content) return;
      const noise = new Uint8Array(to - from).fill(0xaa);
      const content = new Blob([file.content.slice(0, from), noise, file.content.slice(to)]);
      files.set(path, { ...file, content });
    },
    async remove(removed) {
      for (const path of files.keys()) {
        // The slash keeps neighbours apart: removing "a/b" takes "a/b/c" along, but not "a/bc".
        if (path === removed || path.startsWith(`${removed}/`)) files.delete(path);
      }
    },
    async removeFiles(paths) {
      for (const path of paths) if (files.get(path)?.content) files.delete(path);
    },
    sizeOfFiles: async (paths) =>
      paths.reduce((sum, path) => sum + (files.get(path)?.content?.size ?? 0), 0),
    freeBytes: async () => (disk.isFull ? 0 : disk.freeBytes),
  };
}
