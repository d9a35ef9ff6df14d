/** What the service worker has taken from the system's share sheet (`app/offline/serviceWorker.ts`). */
import { ExpectedError } from "@/wire/expected";
import type { ShareTarget, WaitingShare } from "../../shared/handedIn";

const CACHE = "shared-in";
const TEXT = "/share";
/** The owner has an entry of its own: a kill while the first entry was replaced would lose the share. */
const OWNER = "/share/owner";
/** How the page is opened when the share couldn't be kept. */
const LOST = "share-lost";

export const wasShareLost = (address: string) => new URL(address).searchParams.has(LOST);

async function fileIn(response: Response): Promise<File> {
  const content = await response.blob();
  const name = decodeURIComponent(response.headers.get("File-Name") ?? "");
  return new File([content], name, { type: content.type });
}

async function read(): Promise<WaitingShare | undefined> {
  // An address without HTTPS has no caches, and no service worker to fill them.
  if (!("caches" in globalThis)) return undefined;
  const note = await caches.match(TEXT, { cacheName: CACHE });
  if (!note) return undefined;
  const owner = await caches.match(OWNER, { cacheName: CACHE });
  const stored = await (await caches.open(CACHE)).matchAll();
  const files = await Promise.all(
    stored.filter(({ headers }) => headers.has("File-Name")).map(fileIn),
  );
  return {
    files,
    text: await note.text(),
    since: Number(note.headers.get("Since")),
    isWhole: files.length === Number(note.headers.get("Files")),
    owner: await owner?.text(),
  };
}

export function createShareTarget(launchAddress: string): ShareTarget {
  let isLost = wasShareLost(launchAddress);
  return {
    onArrival(listener) {
      navigator.serviceWorker?.addEventListener("message", ({ data }) => {
        if (data === CACHE) listener();
      });
    },
    async read() {
      if (isLost) throw new ExpectedError("What was shared couldn't be kept.");
      return read();
    },
    async setOwner(account) {
      // What was dropped on the page has no cache, and a cache made here would pass for a share.
      const isKept = "caches" in globalThis && (await caches.has(CACHE));
      if (isKept) await (await caches.open(CACHE)).put(OWNER, new Response(account));
    },
    async clear(until) {
      isLost = false;
      if (!("caches" in globalThis)) return;
      // The service worker may just be writing the next one.
      const note = await caches.match(TEXT, { cacheName: CACHE });
      if (note && Number(note.headers.get("Since")) <= until) await caches.delete(CACHE);
    },
  };
}
