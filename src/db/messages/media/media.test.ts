/*
 * Follows a message's file through `dbService`: its download, a caption edited meanwhile, the size
 * and thumbnail noted for it, and the space it takes. The updates return nothing, so the tests
 * store drafts, make the calls and read the rows back, while the queries are judged by what they
 * return. The number handed to `received` or `own` tells the messages of a test apart, and
 * building one again with the same number addresses the row stored before.
 */
import { ME, OTHER, withFreshDatabase } from "@testing/database";
import { GROUP, moments, own, read, received, store } from "@testing/messages";
import { expect, test } from "vitest";
import { dbService } from "@/db";
import { device } from "@/device";

withFreshDatabase();

const image = { type: "image", content: "Yarvo/a.jpg" };

test("a download's outcome is stored", async () => {
  await store(received(1, image));
  const content = { path: "/documents/Yarvo/b.jpg", button: "Go" };
  const done = received(1, { type: "image", content, isMediaDownloaded: true, mediaProgress: 100 });

  await dbService.updateMediaMessagebyCreated(done);
  // A captioned type with empty content throws before anything is written, so the row read next
  // still holds the first outcome.
  await expect(dbService.updateMediaMessagebyCreated({ ...done, content: "" })).rejects.toThrow();
  const stored = await read(done);
  expect(stored).toMatchObject({ isMediaDownloaded: true, mediaProgress: 100 });
  // The full path went in and a relative one is stored, and `button` is kept as `buttonText`.
  expect(JSON.parse(stored.content)).toMatchObject({ path: "Yarvo/b.jpg", buttonText: "Go" });
});

test("a caption and a file that change at once both hold", async () => {
  const path = "https://files.test/a";
  // The content is once a bare address and once JSON with a caption, since both forms have to take
  // an edit.
  const messages = [
    received(1, { type: "image", content: path }),
    received(2, { type: "image", content: { path, text: "old" } }),
  ];
  await store(...messages);
  for (const message of messages) {
    // Read once, before any write, so each later call works from a stale row. `updateDownload` may
    // therefore write only the path: the "old" it carries must not undo "new".
    const row = await read(message);
    const fetched = { content: JSON.stringify({ path: "Yarvo/b.jpg", text: "old" }) };
    await dbService.storeEditedText(row, "new", ME);
    await dbService.updateDownload(row, { ...fetched, mediaProgress: 100 }, ME);
    expect(JSON.parse((await read(message)).content)).toEqual({ path: "Yarvo/b.jpg", text: "new" });
    // The stale row still names the remote address, which this edit must not put back over the
    // downloaded path.
    await dbService.storeEditedText(row, "newer", ME);
    expect(JSON.parse((await read(message)).content)).toEqual({
      path: "Yarvo/b.jpg",
      text: "newer",
    });
  }
});

test("what no key opened takes its author's edit, and a picture's holds when it comes", async () => {
  const sealed = { conversationId: GROUP, content: "ciphertext", isDecryptionFailed: true };
  await store(received(1, sealed), received(2, { ...sealed, type: "image" }));
  for (const ms of [1, 2]) {
    const row = await read(received(ms, { conversationId: GROUP }));
    await dbService.storeEditedText(row, "new", ME);
  }
  const path = "https://files.test/a";
  const opened = { conversationId: GROUP, isDecryptionFailed: false };
  // The same two messages come again, now readable but with their first words. The edit has to
  // outlast that, while the picture's path comes from the opened content.
  await store(
    received(1, { ...opened, content: "old" }),
    received(2, { ...opened, type: "image", content: { path, text: "old" } }),
  );
  const text = await read(received(1, opened));
  expect(text).toMatchObject({ content: "new", isDecryptionFailed: false });
  const picture = await read(received(2, opened));
  expect(picture).toMatchObject({ isDecryptionFailed: false, edited: true });
  expect(JSON.parse(picture.content)).toEqual({ path, text: "new" });
});

test("interrupted downloads start again, and uploads keep their progress", async () => {
  const drafts = [received(1, image), own(2, image)];
  await store(...drafts);
  for (const draft of drafts) {
    // Only the received draft is marked as downloading; both then stand at 40.
    await dbService.updateMessagebyId({ ...draft, isMediaDownloading: !draft.isMine });
    await dbService.updateMessagebyTime({ ...draft, mediaProgress: 40 });
  }
  // Returns no messages despite its name: it sets the progress to 0 where the author isn't this
  // account, so the upload stays at 40.
  await dbService.getNotDownloadedMediaMessages();
  expect(await Promise.all(drafts.map(read))).toMatchObject([
    { mediaProgress: 0 },
    { mediaProgress: 40 },
  ]);
  await dbService.resetMediaDownloadingStatus();
  expect((await read(received(1))).isMediaDownloading).toBe(false);
});

test("only announcements and stickers wait to be downloaded unasked", async () => {
  // Left out are 3, whose sender isn't listed, 4, which is already downloaded, and 5, the
  // account's own sticker.
  await store(
    received(1, { ...image, user: OTHER }),
    received(2, { type: "sticker" }),
    received(3, image),
    received(4, { ...image, user: OTHER, isMediaDownloaded: true }),
    own(5, { type: "sticker" }),
    received(6, { ...image, type: "document", user: OTHER }),
  );
  const waiting = await dbService.getNotDownloadedMediaMessagesForSpecialNumbers([OTHER]);
  expect(moments(waiting).sort()).toEqual([1, 2, 6]);
});

test("size and thumbnail join the metadata of the kind of message they belong to", async () => {
  const imageMetaData = { fileName: "a" };
  const drafts = [
    own(1, { ...image, imageMetaData }),
    own(2, { ...image, type: "video", imageMetaData }),
  ];
  await store(...drafts);
  // Both calls are made for both drafts, yet each changes just the kind it is meant for.
  // `fileName` survives because new members are merged into the old ones.
  for (const draft of drafts) {
    await dbService.updateImageMessageWidthHeightByCreated(draft, { width: 200, height: 100 });
    await dbService.updateVideoThumbnailPathByCreated(draft, "/documents/YarvoThumbs/a.jpg");
  }
  expect((await Promise.all(drafts.map(read))).map((message) => message.imageMetaData)).toEqual([
    { fileName: "a", smallWidth: 200, smallHeight: 100, isHeightWidhtUpdated: true },
    { fileName: "a", thumbPath: "YarvoThumbs/a.jpg" },
  ]);
});

test("usage counts what one account has here, and the files in use are those of all", async () => {
  await device.files.write("/documents/Yarvo/a.jpg", "12345");
  await store(own(1, image), received(2, { type: "video", content: "https://files.test/b" }));
  // Stored for the other account, so it is missing from the numbers of `ME`, but its two pictures
  // are among the files in use.
  const album = received(3, { type: "multiImages", content: ["Yarvo/c.jpg", "Yarvo/d.jpg"] });
  await dbService.addMessage(album, { account: OTHER });

  // One message and the five bytes of "12345": the video, never downloaded, adds to neither.
  expect([await dbService.getMediaCounts(ME), await dbService.getTotalMediaSize(ME)]).toEqual([
    1, 5,
  ]);
  expect(await dbService.getAppMedia()).toEqual(
    expect.arrayContaining([
      "Yarvo/a.jpg",
      "Yarvo/c.jpg",
      "Yarvo/d.jpg",
      "Yarvo/YARVO_GARBAGE.txt",
    ]),
  );
});
