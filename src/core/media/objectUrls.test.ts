/*
 * Checks the object URLs through which views show media: their type, the paths they refuse, how
 * long they last, and what happens when a file goes or arrives. Subscribing to what `mediaUrlOf`
 * returns holds the URL, and calling the returned function releases it. Node's `resolveObjectURL`
 * tells whether a URL still leads to a blob.
 */
import { resolveObjectURL } from "node:buffer";
import { expect, test } from "vitest";
import { device } from "@/device";
import { deleteLocalFilesWithoutAddingGarbage } from "./mediaFiles";
import { stillPathOf } from "./mediaPaths";
import { lookAgain, mediaUrlOf } from "./objectUrls";

/** Holds a URL as a view does. It is undefined for a missing file. */
async function holdMediaUrl(path: string): Promise<{ url?: string; release(): void }> {
  const source = mediaUrlOf(path);
  let release = () => {};
  // If another holder has already loaded the file, no change may follow, so a settled status has
  // to end the wait as well.
  await new Promise<void>((resolve) => {
    release = source.subscribe(resolve);
    if (source.get().status !== "loading") resolve();
  });
  return { url: source.get().url, release };
}

const blobAt = (url = "") => resolveObjectURL(url);

// Each file is written as `text/html`, so the expected types must follow from the name. HTML and
// SVG can carry scripts and get a type that isn't rendered.
test.each([
  ["photo.JPG", "image/jpeg"],
  ["page.html", "application/octet-stream"],
  ["drawing.svg", "application/octet-stream"],
])("%s is shown as %s", async (name, type) => {
  await device.files.write(`/documents/Yarvo/${name}`, new Blob(["<svg/>"], { type: "text/html" }));
  const { url, release } = await holdMediaUrl(`Yarvo/${name}`);
  expect(blobAt(url)?.type).toBe(type);
  release();
});

// The last path starts in the folder of stills, which is allowed too, and leaves it through "..".
test.each([
  "Yarvo/../../secret.txt",
  "/documents/secret.txt",
  "/documents/YarvoThumbs/../secret.txt",
])("%s names nothing", async (path) => {
  await device.files.write("/documents/secret.txt", "secret");
  expect((await holdMediaUrl(path)).url).toBeUndefined();
});

test("a URL is shared, and ends with its last holder", async () => {
  await device.files.write("/documents/Yarvo/1.jpg", "picture");
  const first = await holdMediaUrl("Yarvo/1.jpg");
  // Another spelling of the same file must lead to the same URL.
  const second = await holdMediaUrl("file:///documents/Yarvo/1.jpg");
  expect(second.url).toBe(first.url);
  first.release();
  second.release();
  // Nobody holds the URL at this moment, yet it is handed out again: it ends a while after the
  // last release, not at once.
  const third = await holdMediaUrl("Yarvo/1.jpg");
  expect(third.url).toBe(first.url);
  third.release();
  expect(blobAt(first.url)).toBeDefined();
  await expect.poll(() => blobAt(first.url)).toBeUndefined();
});

test("a deleted video takes its still along, and the URLs of both", async () => {
  const video = "/documents/Yarvo/2.mp4";
  const files = [video, stillPathOf(video)];
  for (const file of files) await device.files.write(file, "frames");
  const holds = await Promise.all(files.map(holdMediaUrl));
  expect(holds.map(({ url }) => blobAt(url)?.size)).toEqual([6, 6]);

  // Both URLs are still held here. Deleting revokes them all the same, without waiting for a
  // release.
  await deleteLocalFilesWithoutAddingGarbage("Yarvo/2.mp4");
  expect(await Promise.all(files.map(device.files.exists))).toEqual([false, false]);
  expect(holds.map(({ url }) => blobAt(url))).toEqual([undefined, undefined]);
});

test("whoever shows a file as missing draws it once it has come", async () => {
  const source = mediaUrlOf("Yarvo/late.jpg");
  const stop = source.subscribe(() => {});
  await expect.poll(() => source.get().status).toBe("missing");
  await device.files.write("/documents/Yarvo/late.jpg", "picture");
  // The source was asked for by a relative path and is woken by the absolute one, so both must
  // reach the same entry.
  lookAgain("/documents/Yarvo/late.jpg");
  await expect.poll(() => source.get().status).toBe("ready");
  stop();
});
