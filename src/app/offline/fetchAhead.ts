import { UnreachableError } from "@/wire/expected";
import { fetchFile } from "@/wire/fetchFile";
import { isSplashShown } from "../boot/splash";

/** Few, since somebody waits for the answer. */
const TRIES = 2;

/** The files that have come, or are on their way. */
const asked = new Map<string, Promise<void>>();

async function bring(path: string): Promise<void> {
  try {
    await fetchFile(path, TRIES);
  } catch (cause) {
    asked.delete(path);
    throw new UnreachableError(`${path} didn't come`, { cause });
  }
}

function bringOnce(path: string): Promise<void> {
  const file = asked.get(path) ?? bring(path);
  asked.set(path, file);
  return file;
}

/**
 * The build has every `import()` wait for this, so that code which never comes fails in time, and the next try fetches
 * it anew. The `import()` then finds the files in the browser's own cache. Not at a start, whose splash offers a way on,
 * nor with a service worker, which does the same by itself.
 */
export async function fetchAhead(paths: readonly string[]): Promise<void> {
  if (isSplashShown() || navigator.serviceWorker?.controller) return;
  await Promise.all(paths.map(bringOnce));
}
