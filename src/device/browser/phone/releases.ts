/** An empty cache that the service worker leaves where a release had no room: `app/offline/serviceWorker.ts`. */
const NO_ROOM = "no-room";

const isGivenUp = (worker: ServiceWorker) =>
  new Promise<boolean>((resolve) => {
    function look(): void {
      if (worker.state !== "installing") resolve(worker.state === "redundant");
    }
    worker.addEventListener("statechange", look);
    look();
  });

/** Resolves once the worker has stored its release. The browser gives it up where a file didn't come or has no room. */
export async function whenStored(worker: ServiceWorker): Promise<void> {
  if (!(await isGivenUp(worker))) return;
  if (!(await caches.has(NO_ROOM))) throw new TypeError("A file is missing");
  throw new DOMException("The release has no room.", "QuotaExceededError");
}
