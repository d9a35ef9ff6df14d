import { expect, onTestFinished, test, vi } from "vitest";
import { createInbox } from "../../shared/handedIn";
import { createShareTarget } from "./shareTarget";

/** The few operations that shares need, over a cache that is deleted as a whole. */
function stubCaches() {
  const stored = new Map<string, Map<string, Response>>();
  const open = async (name: string) => {
    // As in a browser, opening a cache that doesn't exist creates it. The second test depends on
    // that.
    const entries = stored.get(name) ?? new Map<string, Response>();
    stored.set(name, entries);
    return {
      put: async (path: string, response: Response) => void entries.set(path, response),
      // The body of a response can be read only once, so each reader gets a copy and the stored
      // one stays readable.
      matchAll: async () => [...entries.values()].map((response) => response.clone()),
    };
  };
  vi.stubGlobal("caches", {
    open,
    has: async (name: string) => stored.has(name),
    delete: async (name: string) => stored.delete(name),
    match: async (path: string, { cacheName }: { cacheName: string }) =>
      stored.get(cacheName)?.get(path)?.clone(),
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  return async (text: string, since: number) => {
    stored.delete("shared-in");
    // `read` compares "Files" with the number of files that it finds, so "0" makes a share of mere
    // text whole.
    const headers = { Since: String(since), Files: "0" };
    await (await open("shared-in")).put("/share", new Response(text, { headers }));
  };
}

test("a share that is done with takes no newer one along", async () => {
  const share = stubCaches();
  const target = createShareTarget("https://localhost/");
  await share("first", 1000);
  const first = await target.read();
  await share("second", 2000);
  // This clears up to 1000, and the share that now waits is from 2000, so it stays. Clearing up to
  // 2000 includes it.
  await target.clear(first?.since ?? 0);
  expect(await target.read()).toMatchObject({ text: "second" });
  await target.clear(2000);
  expect(await target.read()).toBeUndefined();
});

test("a share that two have asked for is gone once one of them is done with it", async () => {
  const share = stubCaches();
  await share("first", Date.now());
  // By the time that the first asker hears of the cache, the other is done.
  const late = new Promise<boolean>((resolve) => setTimeout(resolve, 10, true));
  // Only the first call is answered late, and with a "true" that may be outdated by then.
  // `setOwner` asks this before it opens the cache, and opening would bring a deleted one back.
  vi.spyOn(caches, "has").mockReturnValueOnce(late);
  const inbox = createInbox({ ...createShareTarget("https://localhost/"), onArrival() {} });
  const ask = () => inbox.onReceivingIntent("ada");
  await Promise.all([ask(), ask().then(inbox.forgetIntent)]);
  expect(await caches.has("shared-in")).toBe(false);
});
