import { withDeadline } from "@/core/async/deadline";

const WORKER_URL = "/service-worker.js";
const TAKE_OVER_MS = 3000;

const isOffered = () => import.meta.env.PROD && "serviceWorker" in navigator;

/**
 * Starts the release that was fetched during an earlier run, if there is one. Call it before the app
 * is loaded, and only in the tab that owns the device. True when the page is about to reload.
 */
export async function switchToWaitingRelease(): Promise<boolean> {
  if (!isOffered()) return false;
  const waiting = (await navigator.serviceWorker.getRegistration())?.waiting;
  if (!waiting) return false;
  // Whenever it takes over, this page's files are gone: reload then, even if we gave up waiting.
  const reloading = new Promise<true>((resolve) => {
    navigator.serviceWorker.addEventListener("controllerchange", () => {
      location.reload();
      resolve(true);
    });
  });
  waiting.postMessage("take-over");
  return withDeadline(reloading, TAKE_OVER_MS, "The new release").catch(() => false);
}

/** Stores this release for starts without a network, and fetches a newer one for the next start. */
export async function keepReleaseOffline(): Promise<void> {
  if (!isOffered()) return;
  const registration = await navigator.serviceWorker.register(WORKER_URL, { type: "module" });
  if (registration.active && navigator.onLine) await registration.update();
}
