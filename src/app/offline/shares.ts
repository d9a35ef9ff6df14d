// Takes what the system's share sheet sends, and keeps it until the page asks for it. The build appends
// this to `serviceWorker.ts`, so no other part of it has these names, and nothing is imported.

interface ShareEvent {
  request: Request;
  respondWith(response: Promise<Response>): void;
}

declare const self: {
  location: Location;
  clients: { matchAll(): Promise<{ postMessage(message: string): void }[]> };
  addEventListener(type: "fetch", run: (event: ShareEvent) => void): void;
};

/** Both are known to `device/browser/phone/shareTarget.ts`. */
const SHARE = "/share";
const SHARE_CACHE = "shared-in";

/** The first entry tells how many are to follow, so that a share which was cut short is known. */
async function keepShare(form: FormData): Promise<void> {
  await caches.delete(SHARE_CACHE);
  const cache = await caches.open(SHARE_CACHE);
  // A form's empty field counts as a file without a name.
  const files = form
    .getAll("files")
    .filter((entry) => entry instanceof File)
    .filter(({ name }) => name !== "");
  const texts = [form.get("text") || form.get("title"), form.get("url")].filter(Boolean);
  const headers = { Since: String(Date.now()), Files: String(files.length) };
  await cache.put(SHARE, new Response(texts.join("\n"), { headers }));
  for (const [place, file] of files.entries()) {
    const name = { "File-Name": encodeURIComponent(file.name) };
    await cache.put(`${SHARE}/${place}`, new Response(file, { headers: name }));
  }
}

/** Leads to the page, which offers it once the app is unlocked. */
async function takeShare(request: Request): Promise<Response> {
  try {
    await keepShare(await request.formData());
    // The app runs in one window at a time, and the system may open another for this.
    for (const page of await self.clients.matchAll()) page.postMessage(SHARE_CACHE);
    return Response.redirect("/", 303);
  } catch {
    await caches.delete(SHARE_CACHE);
    return Response.redirect("/?share-lost", 303);
  }
}

self.addEventListener("fetch", (event) => {
  const { request } = event;
  const { origin, pathname } = new URL(request.url);
  const isShare = request.method === "POST" && pathname === SHARE;
  if (isShare && origin === self.location.origin) event.respondWith(takeShare(request));
});

export {};
