// Keeps one release of the app, so that it opens without a network and never mixes two releases:
// the files that a text chat needs at once, and every other file from its first use on. The build
// makes one script of `RELEASE`, `wire/fetchFile.ts`, this file, `shares.ts` and `pushes.ts`, and serves
// them as they are.
import { fetchFile } from "@/wire/fetchFile";

declare const RELEASE: {
  version: string;
  digests: Record<string, string>;
  kept: string[];
  needs: Record<string, string[]>;
};

interface WorkerEvent {
  waitUntil(work: Promise<unknown>): void;
}

interface InstallEvent extends WorkerEvent {
  /** So far in Chromium alone. */
  addRoutes?(routes: readonly unknown[]): Promise<void>;
}

interface WorkerEvents {
  install: InstallEvent;
  activate: WorkerEvent;
  message: WorkerEvent & { data: { used?: string[]; takeOver?: true } };
  fetch: WorkerEvent & { request: Request; respondWith(response: Promise<Response>): void };
}

// The page's types and a service worker's can't be loaded together, so the little we use is here.
declare const self: {
  location: Location;
  registration: ServiceWorkerRegistration;
  /** Not in every browser. */
  serviceWorker?: ServiceWorker;
  clients: {
    claim(): Promise<void>;
    matchAll(): Promise<readonly unknown[]>;
  };
  skipWaiting(): Promise<void>;
  addEventListener<Type extends keyof WorkerEvents>(
    type: Type,
    run: (event: WorkerEvents[Type]) => void,
  ): void;
};

declare const URLPattern: new (parts: Record<string, string>) => object;

const PREFIX = "release-";
const cacheName = PREFIX + RELEASE.version;
const PAGE = "/";
/** How the page asks for the next release: `device/browser/phone/screen.ts`. */
const UPDATE = "?update";
/** An entry in the cache that says that the server has stopped serving this release. */
const WITHDRAWN = "/withdrawn";
/** An entry in the cache of a release that hasn't run yet. Once a later one is there, nobody needs it. */
const YET_TO_RUN = "/yet-to-run";
/** An empty cache, by which `device/browser/phone/releases.ts` knows why a release wasn't stored. */
const NO_ROOM = "no-room";
/** One more than the connections that a browser keeps to a host, all of which may be dead. */
const TRIES = 7;

const isOfRelease = (path: string) => Object.hasOwn(RELEASE.digests, path);
const stored = (path: string, name = cacheName) =>
  caches.match(path, { cacheName: name, ignoreVary: true });

class NoRoomError extends Error {}

/** On a full disk browsers name all kinds of errors. */
async function store(path: string, response: Response): Promise<void> {
  try {
    await (await caches.open(cacheName)).put(path, response);
  } catch (cause) {
    throw new NoRoomError(`${path} can't be stored`, { cause });
  }
}

/** The file's name without the digest, which is the same in every release. */
const withoutHash = (path: string) => path.replace(/-[\w-]{8}(?=\.\w+$)/, "");

async function otherReleases(): Promise<string[]> {
  return (await caches.keys()).filter((name) => name.startsWith(PREFIX) && name !== cacheName);
}

async function isGenuine(path: string, response: Response): Promise<boolean> {
  if (!response.ok) return false;
  const digest = await crypto.subtle.digest("SHA-256", await response.clone().arrayBuffer());
  return (
    btoa(String.fromCharCode(...new Uint8Array(digest))).slice(0, 16) === RELEASE.digests[path]
  );
}

/** From an earlier release where the file is the same, else from the server. */
async function obtain(path: string): Promise<void> {
  if (await stored(path)) return;
  for (const name of await otherReleases()) {
    const earlier = await stored(path, name);
    if (earlier && (await isGenuine(path, earlier))) return store(path, earlier);
  }
  const response = await fetchFile(path, TRIES);
  if (!(await isGenuine(path, response))) throw new Error(`${path} is not of this release`);
  await store(path, response);
}

/** A person's language or wallpaper has to be there when the new release first starts offline. */
async function usedBefore(): Promise<string[]> {
  const used = new Set<string>();
  for (const name of await otherReleases()) {
    const requests = await (await caches.open(name)).keys();
    for (const { url } of requests) used.add(withoutHash(new URL(url).pathname));
  }
  const files = new Set(Object.keys(RELEASE.digests).filter((path) => used.has(withoutHash(path))));
  // A file may need others whose code was part of it until now. The set grows while this loop reads it.
  for (const path of files) for (const needed of RELEASE.needs[path] ?? []) files.add(needed);
  return [...files];
}

/** One file at a time, which leaves the line to the person. */
async function obtainAll(paths: string[]): Promise<void> {
  for (const path of paths) await obtain(path);
}

/** The number pad that the page shows first is drawn in them, in this order. */
const PAD_STYLES = [/^\/assets\/start-.*\.css$/, /^\/assets\/lock-.*\.css$/];

/** What else somebody waits for who types the PIN at once. */
const LIST_SCRIPTS = /^\/assets\/(lock|list)-.*\.js$/;

/**
 * The pad comes first, and its script asks for all others (`rel="later"`) once that is painted.
 *
 * A browser keeps what it has made of a module, and takes it up again only where the page has asked for the file as
 * a script ahead of the module's own tag. On a first visit that would do harm: there is nothing to take up, and
 * a module that is asked for as one is read while it arrives. `scripts/build/release.ts` does the same for `import()`.
 */
async function forLaterStarts(page: Response): Promise<Response> {
  const text = await page.text();
  const entry = /<script type="module".*?<\/script>/s.exec(text)?.[0] ?? "";
  const asking = text
    .replace(entry, "")
    .replace(/<link rel="preload" as="style"[^>]*>/g, "")
    .replace(/rel="modulepreload"(?=[^>]*\/pad-)/, 'rel="preload" as="script"')
    .replaceAll('rel="modulepreload"', 'rel="later" as="script"');
  const styles = PAD_STYLES.flatMap((name) => RELEASE.kept.filter((path) => name.test(path)));
  const scripts = RELEASE.kept.filter((path) => LIST_SCRIPTS.test(path));
  const head = [
    ...styles.map((path) => `<link rel="stylesheet" crossorigin href="${path}">`),
    ...scripts.map((path) => `<link rel="later" as="script" crossorigin href="${path}">`),
    // Or the splash would be drawn ahead of the pad.
    entry.replace("<script", '<script blocking="render"'),
    "</head>",
  ];
  return new Response(asking.replace("</head>", head.join("")), { headers: page.headers });
}

/**
 * Checks the page first: a network's sign-in page would otherwise open from then on, or that of
 * another release, if one of several servers has it.
 */
async function storePage(): Promise<void> {
  const page = await fetchFile(PAGE, TRIES);
  const files = (await page.clone().text()).match(/\/assets\/[^"]+/g) ?? [];
  if (files.length === 0 || !files.every(isOfRelease)) throw new Error("The page is another's");
  await store(PAGE, await forLaterStarts(page));
}

/** Drops the releases that were stored, wholly or in part, and never ran. False if there were none. */
async function dropOvertaken(): Promise<boolean> {
  const others = await otherReleases();
  const marks = await Promise.all(others.map((name) => stored(YET_TO_RUN, name)));
  const overtaken = others.filter((_, index) => marks[index]);
  await Promise.all(overtaken.map((name) => caches.delete(name)));
  return overtaken.length > 0;
}

/**
 * All of it or nothing: a release that can't be fetched is never installed. Where the line broke, the next try goes on.
 * Where there was no room, none is taken.
 */
async function storeRelease(): Promise<void> {
  await caches.delete(NO_ROOM);
  // One that the server has put back, or that differs in its worker alone, shares the running one's cache.
  const hasRun = (await stored(PAGE)) && !(await stored(YET_TO_RUN));
  try {
    if (!hasRun) await store(YET_TO_RUN, new Response());
    await storePage();
    await obtainAll([...RELEASE.kept, ...(await usedBefore())]);
  } catch (error) {
    if (!(error instanceof NoRoomError)) throw error;
    // One that waits is the next to run, unless this one takes its place.
    if (!self.registration.waiting && (await dropOvertaken())) return storeRelease();
    if (!hasRun) await caches.delete(cacheName);
    await caches.open(NO_ROOM);
    throw error;
  }
}

const noteRun = async () => (await caches.open(cacheName)).delete(YET_TO_RUN);

/**
 * What the browser then hands out by itself. A start would otherwise wait until this worker has started, and again for
 * each file. The page is the worker's while it runs: it may just be letting another release in.
 */
async function answerWithoutWorker(event: InstallEvent): Promise<void> {
  const patternOf = (pathname: string) =>
    new URLPattern({ pathname, search: "", baseURL: self.location.href });
  const files = RELEASE.kept.filter((path) => path.startsWith("/assets/"));
  const page = {
    urlPattern: patternOf(PAGE),
    requestMode: "navigate",
    runningStatus: "not-running",
  };
  await event.addRoutes?.([
    { condition: page, source: { cacheName } },
    {
      condition: { or: files.map((path) => ({ urlPattern: patternOf(path) })) },
      source: { cacheName },
    },
  ]);
}

async function dropOtherReleases(): Promise<void> {
  await noteRun();
  const others = await otherReleases();
  const { installing, waiting } = self.registration;
  // Among them may be what a newer release has stored so far. That one clears up once it takes over.
  if (!installing && !waiting) await Promise.all(others.map((name) => caches.delete(name)));
  await self.clients.claim();
}

async function noteWithdrawal(): Promise<void> {
  await store(WITHDRAWN, new Response());
  await self.registration.update();
}

async function answerWithFile(path: string, event: WorkerEvent): Promise<Response> {
  const known = await stored(path);
  if (known) return known;
  const response = await fetchFile(path, TRIES);
  if (await isGenuine(path, response)) {
    // On a full disk the file isn't stored, but still serves this once.
    await Promise.allSettled([store(path, response.clone())]);
    return response;
  }
  if (response.ok || response.status === 404) event.waitUntil(noteWithdrawal());
  return Response.error();
}

let isHandingOver = false;

/** Another release takes over only at a reload of the one window: then nobody is in the middle of anything. */
async function mayHandOver(request: Request): Promise<boolean> {
  if (request.cache === "default" || !(await stored(WITHDRAWN))) return false;
  return (await self.clients.matchAll()).length <= 1;
}

/** At "Try again" for lack of a file, and at "Update now", a release gives way before the app is closed. */
async function answerWithPage(request: Request): Promise<Response> {
  const { waiting } = self.registration;
  const isWanted = new URL(request.url).search === UPDATE;
  isHandingOver ||= waiting !== null && (isWanted || (await mayHandOver(request)));
  if (!isHandingOver || !waiting) return (await stored(PAGE)) ?? fetch(request);
  waiting.postMessage({ takeOver: true });
  return new Response('<meta name="color-scheme" content="dark">', {
    headers: { "Content-Type": "text/html", Refresh: `1; url=${PAGE}` },
  });
}

self.addEventListener("install", (event) => {
  event.waitUntil(storeRelease());
  self.serviceWorker?.addEventListener("statechange", () => {
    if (self.serviceWorker?.state === "installed") void dropOvertaken();
  });
  // A browser that takes no such routes asks the worker.
  event.waitUntil(answerWithoutWorker(event).catch(() => {}));
});
self.addEventListener("activate", (event) => event.waitUntil(dropOtherReleases()));

self.addEventListener("message", (event) => {
  const { used = [], takeOver } = event.data;
  if (takeOver) return event.waitUntil(self.skipWaiting());
  // Once more, since the takeover may have been cut short.
  event.waitUntil(noteRun());
  event.waitUntil(obtainAll(used.filter(isOfRelease)));
});

self.addEventListener("fetch", (event) => {
  const { request } = event;
  const { origin, pathname } = new URL(request.url);
  if (origin !== self.location.origin) return;
  if (request.method !== "GET") return;
  // Asked for by a script, "/" is the server's heartbeat.
  if (pathname === PAGE && request.mode === "navigate") event.respondWith(answerWithPage(request));
  else if (isOfRelease(pathname)) event.respondWith(answerWithFile(pathname, event));
});
