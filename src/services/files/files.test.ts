/*
 * Runs the file helpers against the in-memory `phone` and a fresh database, and judges them by
 * what is left on the device: which files exist, what they hold and which notices were shown. The
 * clean-up tests go through `survivors`, which writes the files, does the work and lists those
 * that remain. The others call a helper directly and look at its result and at the folders.
 */
import { setTimeout } from "node:timers/promises";
import { phone, withFreshDatabase } from "@testing/database";
import { expectFaults } from "@testing/faults";
import { watchOutputs } from "@testing/outputs";
import { expect, test } from "vitest";
import { deleteFilesForMessages } from "@/messaging/files/localFiles";
import { ExpectedError } from "@/wire/expected";
import { emptyIdleCache, workingInCache } from "./cleanUp";
import { create60x60Image } from "./pictures";
import { saveMediaToGallery } from "./saving";
import { moveFilesToSpecificDirectory, moveNotToBeDeletedData } from "./uncalled";

withFreshDatabase();

const MEDIA = "/documents/Yarvo";

/** Which of the files are left after `work`. */
async function survivors(paths: string[], work: () => Promise<void>): Promise<string[]> {
  for (const path of paths) await phone.files.write(path, "x");
  await work();
  const isLeft = await Promise.all(paths.map((path) => phone.files.exists(path)));
  // The order of `paths` is kept, so callers put the files that should stay first, in the order in
  // which they compare them.
  return paths.filter((_, at) => isLeft[at]);
}

test("copies made at once get names of their own, and no name leads out of the folder", async () => {
  expectFaults(/leads out of its folder/);
  await phone.files.write("/cache/a.png", "a");
  const copy = (name?: string) => moveFilesToSpecificDirectory("file:///cache/a.png", name, ".png");
  const [first, second, escaping] = await Promise.all([copy(), copy(), copy("../out")]);
  expect(first).toMatch(/^\/documents\/Yarvo\/\d+\.png$/);
  expect(second).not.toBe(first);
  // A refused name doesn't reject: the failure is logged, which is the fault expected above, and
  // the source's path comes back without its scheme.
  expect(escaping).toBe("/cache/a.png");
});

test("a message takes its own files with it, and none from outside the media folder", async () => {
  const kept = ["/documents/log.txt", `${MEDIA}/c.jpg`];
  // Seen from the media folder, "../log.txt" would be /documents/log.txt. The text message reads
  // like the name of a real file, which must stay all the same.
  const messages = [
    { created: "1", type: "multiImages", content: '["a.jpg","b.jpg"]' },
    { created: "2", type: "voice", content: "../log.txt" },
    { created: "3", type: "text", content: "c.jpg" },
  ];
  const files = [...kept, `${MEDIA}/a.jpg`, `${MEDIA}/b.jpg`];
  expect(await survivors(files, () => deleteFilesForMessages(messages))).toEqual(kept);
});

test("a clean-up leaves the listed files and nothing else", async () => {
  const kept = [`${MEDIA}/me.jpg`, `${MEDIA}/wallpapers/mine.jpg`];
  const rest = [
    `${MEDIA}/1.jpg`,
    `${MEDIA}/wallpapers/2.jpg`,
    `${MEDIA}/stickers/3.png`,
    "/documents/log.txt",
    "/documents/other/4",
    "/cache/5.png",
  ];
  // A listed file that doesn't exist does no harm. The wallpapers folder stays because a listed
  // file lies in it, while the stickers folder holds none and goes as a whole.
  const list = ["Yarvo/me.jpg", "Yarvo/wallpapers/mine.jpg", "Yarvo/missing.jpg"];
  expect(await survivors([...kept, ...rest], () => moveNotToBeDeletedData(list))).toEqual(kept);
});

test("a sound that is being encoded stays in the cache, though the app is left meanwhile", async () => {
  const path = "/cache/song.mp3";
  await phone.files.write(path, "x");
  let left: Promise<void> | undefined;
  const isThere = workingInCache(async () => {
    // The work is registered before it starts, so this call finds it and waits. Awaiting `left` in
    // here would never end, as each would wait for the other.
    left = emptyIdleCache();
    await setTimeout(20);
    return phone.files.exists(path);
  });
  expect(await isThere).toBe(true);
  await left;
  expect(await phone.files.exists(path)).toBe(false);
});

test("a thumbnail lands in the media folder and leaves no copy behind", async () => {
  // The data URI is cut in the middle of its Base64, so the chunks have to be joined before they
  // are decoded: "aG" and "k=" give "aGk=", which is "hi".
  const { path, data } = await create60x60Image(["data:image/JPEG;base64,aG", "k="]);
  expect(data).toBe("aGk=");
  expect(await phone.files.readText(`/documents/${path}`)).toBe("hi");
  expect((await phone.files.list("/cache")).filter(({ isDirectory }) => !isDirectory)).toEqual([]);
});

test("saving says how it went", async () => {
  const { toast } = await watchOutputs();
  await saveMediaToGallery({ type: "voice" }, `${MEDIA}/1.mp3`, "GALLERY");
  await saveMediaToGallery({ type: "video" }, `file://${MEDIA}/1.mp4`, "GALLERY");
  // The voice message has no gallery type and is turned down before the device is asked, so the
  // video's is the one call.
  expect(phone.acts).toEqual([["saveImageToGallery", `${MEDIA}/1.mp4`, "video/mp4"]]);
  expect(toast()).toBe("Saved to Downloads");

  phone.links.saveImageToGallery = () => Promise.reject(new ExpectedError("The disk is full"));
  await saveMediaToGallery({ type: "image" }, `${MEDIA}/1.jpg`, "GALLERY");
  expect(toast()).toMatch(/didn’t work/);
});
