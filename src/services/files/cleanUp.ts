import { tolerate } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { CACHED_PICTURES } from "@/core/media/mediaPaths";
import { device, type FileEntry } from "@/device";

// Nothing here rejects: a file that can't be deleted is logged, and the others are still deleted.

const remove = (path: string): Promise<void> =>
  tolerate("Cleaning up files", device.files.remove(path));

export async function removeFrom(
  folder: string,
  goes: (entry: FileEntry) => boolean,
): Promise<void> {
  const entries = await tolerate("Cleaning up files", device.files.list(folder), []);
  for (const { path } of entries.filter(goes)) await remove(path);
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
