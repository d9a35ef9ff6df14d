import { UnreachableError } from "@/wire/expected";
import { fetchFile } from "@/wire/fetchFile";
import { isSplashShown } from "../boot/splash";

/** Few, since somebody waits for the answer. */
const TRIES = 2;

/** The files that have come, or are on their way. */
const asked = new Map<string, Promise<void>>();

const hasServiceWorker = () => Boolean(navigator.serviceWorker?.controller);

async function bring(path: string): Promise<void> {
  try {
    if (!hasServiceWorker()) await fetchFile(path, TRIES);
    // The service worker gives up a silent line by itself, and keeps what comes.
    else if (!(await caches.match(path, { ignoreVary: true }))) await fetch(path);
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
 * it anew: a browser remembers a module that failed for as long as the page lives. The `import()` then finds the files in
 * the browser's own cache, or in the service worker's, which has those of the stages from the first. Not at a start, whose
 * splash offers a way on.
 */
export async function fetchAhead(paths: readonly string[], ofStages: RegExp): Promise<void> {
  if (isSplashShown()) return;
  const isThere = (path: string) => hasServiceWorker() && ofStages.test(path);
  await Promise.all(paths.filter((path) => !isThere(path)).map(bringOnce));
}
