import { delay } from "@/core/async/deadline";
import { logFailure } from "@/core/debugLog";
import { whenStored } from "@/device/browser/phone/releases";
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

const FIRST_PAUSE_MS = 5000;

async function fetchRelease(): Promise<void> {
  const registration = await navigator.serviceWorker.register(WORKER_URL, { type: "module" });
  if (!registration.active) await (registration.installing && whenStored(registration.installing));
  else if (navigator.onLine) await registration.update();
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
  for (let pause = FIRST_PAUSE_MS; ; pause *= 2) {
    try {
      return await fetchRelease();
    } catch (cause) {
      const failure = new ExpectedError(`The release couldn't be fetched: ${String(cause)}`, {
        cause,
      });
      // A server that can't be reached is a `TypeError` here. With a release stored, the next start is soon enough.
      if (!(cause instanceof TypeError) || navigator.serviceWorker.controller) throw failure;
      logFailure("Keeping the app for offline starts", failure);
      await delay(pause);
    }
  }
}
