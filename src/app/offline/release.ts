import { ExpectedError } from "@/wire/expected";

const WORKER_URL = "/service-worker.js";

/** A file that is on its way as the worker takes over is listed only once it is here. */
const ALL_HERE_AFTER_MS = 10_000;

/** What the page loaded before there was a worker to see it. */
function tellOfUsedFiles(): void {
  const used = performance.getEntriesByType("resource").map(({ name }) => new URL(name).pathname);
  navigator.serviceWorker.controller?.postMessage({ used });
}

function followWorker(): void {
  tellOfUsedFiles();
  setTimeout(tellOfUsedFiles, ALL_HERE_AFTER_MS);
}

/**
 * Stores this release for starts without a network, and fetches a newer one. That one waits until
 * the app has been closed: a forced take-over can come minutes late, in the middle of somebody's use.
 */
export async function keepReleaseOffline(): Promise<void> {
  if (!import.meta.env.PROD || !("serviceWorker" in navigator)) return;
  navigator.serviceWorker.addEventListener("controllerchange", followWorker);
  // A worker that an earlier page has asked for may have taken over while the PIN was typed.
  tellOfUsedFiles();
  try {
    const registration = await navigator.serviceWorker.register(WORKER_URL, { type: "module" });
    if (registration.active && navigator.onLine) await registration.update();
  } catch (cause) {
    // A server that can't be reached is a `TypeError` here.
    throw new ExpectedError(`The release couldn't be fetched: ${String(cause)}`, { cause });
  }
}
