import { UnreachableError } from "@/wire/expected";
import { fetchFile } from "@/wire/fetchFile";
import { isSplashShown } from "../boot/splash";

/** Few: somebody waits, and wants to be told. */
const TRIES = 2;

/** What has come, or is on its way. */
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
 * it anew. The `import()` then finds the files in the browser's own cache. A start can't wait, and its splash offers a
 * way on; and once there is a service worker, that sees to it.
 */
export async function fetchAhead(paths: readonly string[]): Promise<void> {
  if (isSplashShown() || navigator.serviceWorker?.controller) return;
  await Promise.all(paths.map(bringOnce));
}
