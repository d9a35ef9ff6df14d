// Keeps one whole release of the app, so that it opens without a network and never mixes two.
// It imports nothing: the build puts `RELEASE` in front of this file and serves it as it is.

declare const RELEASE: { version: string; paths: string[] };

interface WorkerEvent {
  waitUntil(work: Promise<unknown>): void;
}

// The page's types and a service worker's can't be loaded together, so the little we use is here.
declare const self: {
  location: Location;
  clients: { claim(): Promise<void> };
  addEventListener(type: "install" | "activate", run: (event: WorkerEvent) => void): void;
  addEventListener(
    type: "fetch",
    run: (event: { request: Request; respondWith(response: Promise<Response>): void }) => void,
  ): void;
};

const cacheName = `release-${RELEASE.version}`;
const paths = new Set(RELEASE.paths);

/** All files or none: a release that can't be fetched whole is never installed. */
async function storeRelease(): Promise<void> {
  const cache = await caches.open(cacheName);
  await cache.addAll(RELEASE.paths);
}

async function dropOtherReleases(): Promise<void> {
  const others = (await caches.keys()).filter((name) => name !== cacheName);
  await Promise.all(others.map((name) => caches.delete(name)));
  await self.clients.claim();
}

function storedPathFor(request: Request): string | undefined {
  const { origin, pathname } = new URL(request.url);
  if (request.method !== "GET" || origin !== self.location.origin) return undefined;
  // Asked for by a script, "/" is the server's heartbeat.
  if (pathname === "/") return request.mode === "navigate" ? "/" : undefined;
  return paths.has(pathname) ? pathname : undefined;
}

async function answer(path: string, request: Request): Promise<Response> {
  return (await caches.match(path, { cacheName, ignoreVary: true })) ?? fetch(request);
}

self.addEventListener("install", (event) => event.waitUntil(storeRelease()));
self.addEventListener("activate", (event) => event.waitUntil(dropOtherReleases()));

self.addEventListener("fetch", (event) => {
  const path = storedPathFor(event.request);
  if (path) event.respondWith(answer(path, event.request));
});

export {};
