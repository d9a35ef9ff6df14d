// The page's entry: the number pad, if the PIN is due, and then all the rest, which keeps a cheap phone busy for long.
import { endEarlyPad } from "@/core/earlyPad";
import { databaseWorker, endDatabaseWorker } from "@/device/browser/storage/databaseWorker";
import { connectAhead } from "@/device/browser/storage/recordsDatabase";
import { showEarlyPad } from "./earlyPad";

/** The stored page names these files without asking for them, or the pad would wait for them. */
function askForRest(): void {
  for (const link of document.querySelectorAll<HTMLLinkElement>('link[rel="later"]')) {
    link.rel = "preload";
  }
}

/** These take the browser the longest. The engine waits by itself until the last page has let go of the files. */
function openStoresAhead(): void {
  connectAhead();
  try {
    databaseWorker();
  } catch {
    // Some browsers refuse a worker by throwing. The device tries again as it opens, and its failure is told.
  }
}

async function begin(): Promise<void> {
  openStoresAhead();
  await showEarlyPad().catch(reportError);
  askForRest();
  await (await import("./boot")).boot();
}

begin().catch((error: unknown) => {
  // The splash lies below the pad, and offers another try.
  endEarlyPad();
  reportError(error);
  // Left alone, it would keep the files from another tab.
  endDatabaseWorker();
});
