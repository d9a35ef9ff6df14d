/** What the service worker has taken from the system's share sheet (`app/offline/serviceWorker.ts`). */
import { ExpectedError } from "@/wire/expected";
import type { ShareTarget, WaitingShare } from "../../shared/handedIn";

const CACHE = "shared-in";
const TEXT = "/share";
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
  const stored = await (await caches.open(CACHE)).matchAll();
  const files = await Promise.all(
    stored.filter(({ headers }) => headers.has("File-Name")).map(fileIn),
  );
  return {
    files,
    text: await note.text(),
    since: Number(note.headers.get("Since")),
    isWhole: files.length === Number(note.headers.get("Files")),
    owner: note.headers.get("Owner") ?? undefined,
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
      const note = "caches" in globalThis && (await caches.match(TEXT, { cacheName: CACHE }));
      if (!note) return;
      const headers = new Headers(note.headers);
      headers.set("Owner", account);
      await (await caches.open(CACHE)).put(TEXT, new Response(await note.text(), { headers }));
    },
    async clear() {
      isLost = false;
      if ("caches" in globalThis) await caches.delete(CACHE);
    },
  };
}
