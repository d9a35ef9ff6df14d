/*
 * Runs withPreparedMedia against a fresh database and a simulated phone, and checks which video
 * steps ran and which files are left. storeVideo puts a video, its still and a row in place; the
 * row as read back goes through the preparation, and phone.acts and filesKept show the result. The
 * size that storeVideo has the phone report decides between compressing and remuxing, unless the
 * original quality is asked for.
 */
import { phone, withFreshDatabase } from "@testing/database";
import { own, read, store } from "@testing/messages";
import { expect, test, vi } from "vitest";
import { MEGABYTE } from "@/core/helpers/files";
import { pathFinder, stillPathOf } from "@/core/media/mediaPaths";
import { dbService } from "@/db";
import { UnreadableMediaError } from "@/device/errors";
import { visualContentOf } from "@/wire/records/message";
import { deleteFilesForMessages } from "./localFiles";
import { compressionWish, noteCopies, withPreparedMedia } from "./video";

withFreshDatabase();

const PICKED = "/documents/Yarvo/picked.mp4";
/**
 * Never aborted, so a rejection in these tests comes from the files or the row.
 */
const { signal } = new AbortController();

async function storeVideo(
  megabytes: number,
  quality: "COMPRESSED" | "ORIGINAL" = "COMPRESSED",
  path = PICKED,
) {
  phone.answers.video = { size: megabytes * MEGABYTE };
  await phone.files.write(path, "frames");
  await phone.files.write(stillPathOf(path), "its bubble drew this");
  const content = JSON.stringify({ path, text: "Look" });
  const draft = own(path === PICKED ? 1 : 2, {
    type: "video",
    content,
    metaData: compressionWish(quality),
  });
  await store(draft);
  return read(draft);
}

const filesKept = async () => (await phone.files.list("/documents/Yarvo")).map(({ path }) => path);

test.each([
  ["a large one", 20, "COMPRESSED", true, ["compressVideo"]],
  ["a small one", 2, "COMPRESSED", true, ["remuxVideo"]],
  ["one in its original quality", 20, "ORIGINAL", true, ["remuxVideo"]],
  ["one that can't be decoded", 20, "COMPRESSED", false, ["compressVideo", "remuxVideo"]],
] as const)("%s is rewritten once", async (_, megabytes, quality, isDecodable, steps) => {
  const message = await storeVideo(megabytes, quality);
  phone.answers.undecodable = isDecodable ? [] : ["compressVideo"];
  await withPreparedMedia(message, signal);
  // The row read anew carries metaCompression, so this second call returns it without another
  // step.
  const prepared = await withPreparedMedia(await read(message), signal);

  expect(phone.acts.map(([operation]) => operation)).toEqual(steps);
  const { path, text } = visualContentOf(prepared.content);
  expect(pathFinder(path)).not.toBe(PICKED);
  expect(text).toBe("Look");
  // After a success the old file is cleared without anyone waiting for it, hence the polling.
  await expect.poll(filesKept).toEqual([pathFinder(path)]);
  expect(await phone.files.exists(stillPathOf(pathFinder(path)))).toBe(true);
  await expect.poll(() => phone.files.exists(stillPathOf(PICKED))).toBe(false);
});

test("a video that can't be rid of its place doesn't go", async () => {
  const message = await storeVideo(2);
  // At 2 MB there is no compression plan, so remuxing is the only step and nothing is left to fall
  // back on.
  phone.answers.undecodable = ["remuxVideo"];
  await expect(withPreparedMedia(message, signal)).rejects.toThrow(UnreadableMediaError);
  expect(await filesKept()).toEqual([PICKED]);
});

test("a video that is erased while it is compressed leaves no copy", async () => {
  const message = await storeVideo(20);
  // The move takes the original away, so a file found afterwards could only be the new copy.
  vi.spyOn(phone.videos, "compressVideo").mockImplementation(async (from, to) => {
    await phone.files.move(from, to);
    await dbService.deleteMessagebyChatId(message.conversationId);
  });
  await expect(withPreparedMedia(message, signal)).rejects.toThrow();
  expect(await filesKept()).toEqual([]);
});

test("a video for several chats is rewritten anew once the copy that was rewritten is erased", async () => {
  const other = "/documents/Yarvo/other.mp4";
  const messages = [await storeVideo(2), await storeVideo(2, "COMPRESSED", other)] as const;
  noteCopies([PICKED, other]);
  const first = await withPreparedMedia(messages[0], signal);
  await dbService.deleteMessagebyCreated(first);
  // The prepared record names the rewritten file, so this deletes the very copy that the second
  // message would have taken.
  await deleteFilesForMessages([first]);

  const { content } = await withPreparedMedia(messages[1], signal);
  // Copying fails as the file is missing, which is tolerated and leads to a second remux; a
  // successful copy would have left one.
  expect(phone.acts.map(([operation]) => operation)).toEqual(["remuxVideo", "remuxVideo"]);
  expect(await filesKept()).toContain(pathFinder(visualContentOf(content).path));
});
