import { nameOf, parentOf } from "../../shared/files";
import { storageRefused } from "./ownership";

const ROOT = "files";
/** Beside the folder of the app's files, so that no path leads to half a file. */
const UNFINISHED = "unfinished";

/** Open folders by path. Each step of a path is a trip to the browser, which costs more than a photo's own bytes. */
const kept = new Map<string, FileSystemDirectoryHandle>();

async function walk(path: string, create: boolean): Promise<FileSystemDirectoryHandle> {
  const top = await navigator.storage.getDirectory();
  let folder = await top.getDirectoryHandle(ROOT, { create: true });
  kept.set("", folder);
  for (const step of path.split("/").slice(1)) {
    folder = await folder.getDirectoryHandle(step, { create });
  }
  return folder;
}

/**
 * One of the app's folders in the browser's private file system. Without `create`, a folder that
 * was removed since it was last opened holds nothing.
 */
export async function folderAt(path: string, create = false): Promise<FileSystemDirectoryHandle> {
  const known = kept.get(path);
  if (known && !create) return known;
  const above = path && kept.get(parentOf(path));
  // A person who clears the site's data removes the kept folders while the app is open.
  const folder = above
    ? await above.getDirectoryHandle(nameOf(path), { create }).catch(() => walk(path, create))
    : await walk(path, create);
  kept.set(path, folder);
  return folder;
}

export async function unfinishedFolder(): Promise<FileSystemDirectoryHandle> {
  return (await navigator.storage.getDirectory()).getDirectoryHandle(UNFINISHED, { create: true });
}

/** Removes what a kill left half written. Rejects only where the browser gives no files at all. */
export async function dropUnfinished(): Promise<void> {
  const top = await navigator.storage.getDirectory().catch(() => {
    // Each browser has another name for this error.
    throw storageRefused();
  });
  // Mostly there is nothing; what the last page's worker still holds goes at the next start.
  await Promise.allSettled([top.removeEntry(UNFINISHED, { recursive: true })]);
}
