import { ExpectedError } from "@/wire/expected";

const WORKER_URL = "/service-worker.js";

/** What the page loaded before there was a worker to see it. */
function tellOfUsedFiles(): void {
  const used = performance.getEntriesByType("resource").map(({ name }) => new URL(name).pathname);
  navigator.serviceWorker.controller?.postMessage({ used });
}

/**
 * Stores this release for starts without a network, and fetches a newer one. That one waits until
 * the app has been closed: a forced take-over can come minutes late, in the middle of somebody's use.
 */
export async function keepReleaseOffline(): Promise<void> {
  if (!import.meta.env.PROD || !("serviceWorker" in navigator)) return;
  navigator.serviceWorker.addEventListener("controllerchange", tellOfUsedFiles);
  try {
    const registration = await navigator.serviceWorker.register(WORKER_URL, { type: "module" });
    if (registration.active && navigator.onLine) await registration.update();
  } catch (cause) {
    // A server that can't be reached is a `TypeError` here.
    throw new ExpectedError(`The release couldn't be fetched: ${String(cause)}`, { cause });
  }
}
