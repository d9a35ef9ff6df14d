import { storageRefused } from "./ownership";

const ROOT = "files";
/** Beside the folder of the app's files, so that no path leads to half a file. */
const UNFINISHED = "unfinished";

/** Kept, since every step of a path is a trip to the browser, and a file takes many of them. */
let root: FileSystemDirectoryHandle | undefined;

async function openRoot(): Promise<FileSystemDirectoryHandle> {
  root = await (await navigator.storage.getDirectory()).getDirectoryHandle(ROOT, { create: true });
  return root;
}

/** One of the app's folders in the browser's private file system. */
export async function folderAt(path: string, create = false): Promise<FileSystemDirectoryHandle> {
  async function walkFrom(start: FileSystemDirectoryHandle): Promise<FileSystemDirectoryHandle> {
    let folder = start;
    for (const step of path.split("/").slice(1)) {
      folder = await folder.getDirectoryHandle(step, { create });
    }
    return folder;
  }
  // Whoever clears the site's data takes the kept folder from under the open app.
  return root
    ? walkFrom(root).catch(async () => walkFrom(await openRoot()))
    : walkFrom(await openRoot());
}

export async function unfinishedFolder(): Promise<FileSystemDirectoryHandle> {
  return (await navigator.storage.getDirectory()).getDirectoryHandle(UNFINISHED, { create: true });
}

/** Removes what a kill left half written. Rejects only where the browser gives no files at all. */
export async function dropUnfinished(): Promise<void> {
  const top = await navigator.storage.getDirectory().catch(() => {
    // Each browser has another name for it.
    throw storageRefused();
  });
  // Mostly there is nothing; what the last page's worker still holds goes at the next start.
  await Promise.allSettled([top.removeEntry(UNFINISHED, { recursive: true })]);
}
