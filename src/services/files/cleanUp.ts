import { tolerate } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { CACHED_PICTURES, resolveMediaPath } from "@/core/media/mediaPaths";
import { device, type FileEntry } from "@/device";

// Nothing here rejects: a file that can't be deleted is logged, and the others are still deleted.

const KEPT_FOLDERS = new Set(["Yarvo", "YarvoTemp", "stickers", "wallpapers"]);

const remove = (path: string): Promise<void> =>
  tolerate("Cleaning up files", device.files.remove(path));

async function removeFrom(folder: string, goes: (entry: FileEntry) => boolean): Promise<void> {
  const entries = await tolerate("Cleaning up files", device.files.list(folder), []);
  for (const { path } of entries.filter(goes)) await remove(path);
}

export function deleteDocumentDirectoryFoldresAndFiles(): Promise<void> {
  const goes = ({ isDirectory, name }: FileEntry) => !(isDirectory && KEPT_FOLDERS.has(name));
  return removeFrom(device.files.folders.documents, goes);
}

export function deleteCacheDirectoryFoldresAndFiles(): Promise<void> {
  return removeFrom(device.files.folders.cache, ({ isDirectory }) => !isDirectory);
}

/** The picture picker's working folder. */
export function deleteTempDirectoryFoldres(): Promise<void> {
  return removeFrom(device.files.folders.cache, ({ name }) => name === "pictures");
}

export function clearImageCacheAndroid(): Promise<void> {
  return removeFrom(device.files.folders.cache, () => true);
}

const inWork = new Set<Promise<unknown>>();

/** For what takes a while over files in the cache, such as sound that is encoded anew. */
export async function workingInCache<Result>(work: () => Promise<Result>): Promise<Result> {
  const working = Promise.resolve().then(work);
  inWork.add(working);
  try {
    return await working;
  } finally {
    inWork.delete(working);
  }
}

/** Empties the cache whenever the app is left, but waits for work that needs it. */
export async function emptyIdleCache(): Promise<void> {
  while (inWork.size > 0) await Promise.allSettled(inWork);
  await clearImageCacheAndroid();
}

/**
 * Deletes the pictures of people and groups that an erased account has looked at. Other accounts
 * fetch those that they still need again.
 */
export function forgetSeenPictures(): Promise<void> {
  return remove(`${globalState.directoryUrl}/${CACHED_PICTURES}`);
}

function foldersAbove(path: string): string[] {
  const segments = path.split("/");
  return segments.map((_, depth) => segments.slice(0, depth).join("/"));
}

/**
 * Empties the media folder but for the listed files, then cleans documents and cache. Files that
 * are kept aren't moved, so a crash in between loses none.
 */
export async function moveNotToBeDeletedData(keptFiles: readonly string[]): Promise<void> {
  const files = keptFiles.flatMap((path) => resolveMediaPath(path) ?? []);
  const folders = new Set([globalState.directoryUrl, ...files.flatMap(foldersAbove)]);
  const kept = new Set([...files, ...folders]);
  for (const folder of folders) {
    const isMedia = `${folder}/`.startsWith(`${globalState.directoryUrl}/`);
    if (isMedia) await removeFrom(folder, ({ path }) => !kept.has(path));
  }
  await deleteDocumentDirectoryFoldresAndFiles();
  await deleteCacheDirectoryFoldresAndFiles();
}
