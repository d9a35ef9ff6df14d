import { flushSync } from "react-dom";
import { currentEarlyPad } from "@/core/earlyPad";
import { isActive } from "@/core/time/idle";
import { device } from "@/device";
import { tables } from "@/ui/shell/tables";
import { lateOverlays, lockOverlay } from "./RootApp";

/** Read while the lock waits for the account's record. Whoever needs it hears of a failure. */
async function readListCode(): Promise<void> {
  try {
    await tables.routes.messages?.view.load();
  } catch {}
}

let readingAhead = Promise.resolve();

/** For a lock at which nobody is typing. Whoever is waits for the list alone, and so does whoever isn't asked for the PIN. */
export function readEnginesAhead(): void {
  readingAhead = readingAhead.then(async () => {
    // Somebody may have begun meanwhile, also on the early pad.
    if (currentEarlyPad()?.hasDigits() || isActive()) return;
    try {
      await import("./engines");
    } catch {}
  });
}

async function bringLock() {
  const lock = await import("./lock");
  readingAhead = readListCode();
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
let before: Promise<void> | undefined;

/** For what somebody waits for: the engines take a cheap phone long. `work` begins once all is here that is read ahead. */
export function holdEngines(work: () => Promise<void>): void {
  before = readingAhead.then(work);
}

async function load(): Promise<void> {
  await before;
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
