import { delay } from "@/core/async/deadline";
import { inBackground, logFailure } from "@/core/debugLog";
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
/** A computer's window may stay open for weeks. */
const LOOK_AGAIN_MS = 8 * 60 * 60 * 1000;

async function fetchRelease(): Promise<void> {
  try {
    const registration = await navigator.serviceWorker.register(WORKER_URL, { type: "module" });
    const { active, installing } = registration;
    if (!active) await (installing && whenStored(installing));
    else if (navigator.onLine) await registration.update();
  } catch (cause) {
    throw new ExpectedError(`The release couldn't be fetched: ${String(cause)}`, { cause });
  }
}

/**
 * Stores this release for starts without a network, and fetches newer ones for as long as the app runs. Those wait until
 * it is loaded anew: a forced take-over can come minutes late, in the middle of somebody's use.
 */
export async function keepReleaseOffline(): Promise<void> {
  if (!import.meta.env.PROD || !("serviceWorker" in navigator)) return;
  navigator.serviceWorker.addEventListener("controllerchange", followWorker);
  // A worker that an earlier page has asked for may have taken over while the PIN was typed.
  tellOfUsedFiles();
  setInterval(() => inBackground("Looking for a newer release", fetchRelease()), LOOK_AGAIN_MS);
  for (let pause = FIRST_PAUSE_MS; ; pause *= 2) {
    try {
      return await fetchRelease();
    } catch (failure) {
      const isOfLine = failure instanceof ExpectedError && failure.cause instanceof TypeError;
      // With a release stored, the next look is soon enough.
      if (!isOfLine || navigator.serviceWorker.controller) throw failure;
      logFailure("Keeping the app for offline starts", failure);
      await delay(pause);
    }
  }
}
