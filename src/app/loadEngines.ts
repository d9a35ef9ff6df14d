import { flushSync } from "react-dom";
import { device } from "@/device";
import { lateOverlays, lockOverlay } from "./RootApp";

/** Read while the lock waits for the account's record. Whoever needs them hears of a failure. */
function readAhead(): void {
  import("./engines").then(() => import("./views/Home")).catch(() => {});
}

async function bringLock() {
  const lock = await import("./lock");
  readAhead();
  lock.wireLock();
  flushSync(() => lockOverlay.set(lock.pinLock));
  return lock;
}

let bringing: ReturnType<typeof bringLock> | undefined;

/** The PIN lock and the account's record. It is small, and comes ahead of all that waits for the PIN. */
export function loadLock(): ReturnType<typeof bringLock> {
  bringing ??= bringLock().catch((error: unknown) => {
    bringing = undefined;
    throw error;
  });
  return bringing;
}

let loading: Promise<void> | undefined;

async function load(): Promise<void> {
  const lock = loadLock();
  const [{ startEngines, overlays }] = await Promise.all([
    import("./engines"),
    lock,
    // From here on anybody may ask for any of them.
    device.settings.whenComplete(),
  ]).catch((error: unknown) => {
    // The start that failed offers another try.
    loading = undefined;
    throw error;
  });
  startEngines();
  // Drawn at once: code that waits for the engines may ask for a lock next.
  flushSync(() => lateOverlays.set(overlays));
}

/** The socket, the message engine and the services: the start page needs none of them. */
export function loadEngines(): Promise<void> {
  loading ??= load();
  return loading;
}
