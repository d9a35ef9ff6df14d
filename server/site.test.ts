/*
 * Starts a real server over a throwaway folder holding a tiny app and checks the raw HTTP replies:
 * which compressed variant is chosen, how long it may be cached, and where an uncaught share ends
 * up.
 */
import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { startTestServer } from "@testing/network/server";
import { expect, onTestFinished, test } from "vitest";
import { precompress } from "../scripts/build/compress";

const CONTENT = "the same words again ".repeat(200);
const FOR_GOOD = "max-age=31536000, immutable";

// `br;q=0` rules Brotli out, so that row falls back to gzip. A null encoding means the header is
// absent, as `headers.get` returns null then.
test.each([
  ["/", "gzip, deflate, br", "br", "text/html", "no-cache"],
  ["/assets/engine.wasm", "gzip, deflate, br, zstd", "br", "application/wasm", FOR_GOOD],
  ["/assets/engine.wasm", "gzip, br;q=0", "gzip", "application/wasm", FOR_GOOD],
  ["/assets/engine.wasm", "identity", null, "application/wasm", FOR_GOOD],
  ["/assets/face.png", "gzip, br", null, "image/png", FOR_GOOD],
])("%s for a browser that takes %s", async (path, accepted, encoding, type, lifetime) => {
  const siteFolder = await mkdtemp(join(tmpdir(), "yarvo-site-"));
  // Registered before the files are written, so the folder goes even if a later step throws.
  onTestFinished(() => rm(siteFolder, { recursive: true }));
  await mkdir(join(siteFolder, "assets"));
  for (const file of ["index.html", "assets/engine.wasm", "assets/face.png"]) {
    await writeFile(join(siteFolder, file), CONTENT);
    await precompress(join(siteFolder, file), { isUrgent: true });
  }
  const server = await startTestServer({ siteFolder });
  onTestFinished(server.stop);

  const reply = await fetch(server.url + path, { headers: { "Accept-Encoding": accepted } });
  // `fetch` has already decompressed the body, so the same text is expected for each encoding.
  expect(await reply.text()).toBe(CONTENT);
  expect(reply.headers.get("Content-Encoding")).toBe(encoding);
  expect(reply.headers.get("Content-Type")).toContain(type);
  expect(reply.headers.get("Cache-Control")).toBe(lifetime);
  // Expected on uncompressed replies too, or a shared cache could hand one variant to a browser
  // that can't read it.
  expect(reply.headers.get("Vary")).toMatch(/accept-encoding/i);
});

test("a share that no service worker took leads to the page, which says so", async () => {
  const siteFolder = await mkdtemp(join(tmpdir(), "yarvo-site-"));
  onTestFinished(() => rm(siteFolder, { recursive: true }));
  await writeFile(join(siteFolder, "index.html"), CONTENT);
  const server = await startTestServer({ siteFolder });
  onTestFinished(server.stop);
  const body = new FormData();
  body.set("files", new File(["private"], "a.jpg"));
  // Followed automatically, the 303 would be hidden behind the page's own reply.
  const reply = await fetch(`${server.url}/share`, { method: "POST", body, redirect: "manual" });
  expect([reply.status, reply.headers.get("Location")]).toEqual([303, "/?share-lost"]);
});
