/*
 * Checks that deleting media takes the files, their stills and the records of the wipe, and that
 * it touches nothing else. The tests write files through `device.files`, run a deletion, then look
 * at the folders and at the pending media updates in the database. A `removeFiles` that rejects
 * plays the part of a crash: the noise and the record stay behind, and `deleteMessageFiles` has to
 * finish from those records.
 */
import { phone, withFreshDatabase } from "@testing/database";
import { expect, test, vi } from "vitest";
import { dbService } from "@/db";
import { device } from "@/device";
import { EMsgTypes } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";
import { globalState } from "../globalState";
import {
  deleteLocalFiles,
  deleteMessageFiles,
  deleteMessageFilesWithoutAddingGarbage,
  deleteWallpaperFromDirectorybyName,
} from "./mediaFiles";
import { stillPathOf } from "./mediaPaths";

withFreshDatabase();

const media = globalState.directoryUrl;
const SECRET = "what the picture shows";

async function createMedia(...names: string[]) {
  for (const name of names) await device.files.write(`${media}/${name}`, SECRET);
}

const mediaNames = async () => (await device.files.list(media)).map(({ name }) => name);

test("a wipe leaves neither the file nor its record", async () => {
  await createMedia("a.jpg", "b.jpg");
  await deleteLocalFiles("a.jpg", { created: "1", type: EMsgTypes.image });
  expect(await mediaNames()).toEqual(["b.jpg"]);
  expect(await dbService.getPendingMediaUpdates()).toEqual([]);
});

// The still shows the same as the photo, so noise over the photo alone would leave the picture
// readable.
test("noise covers a photo and its still before they go, on a full disk too", async () => {
  await createMedia("a.jpg");
  const still = stillPathOf(`${media}/a.jpg`);
  await device.files.write(still, SECRET);
  // Since nothing can be removed, the overwritten files remain and their bytes can be compared.
  vi.spyOn(device.files, "removeFiles").mockRejectedValue(new ExpectedError("killed"));
  // Storing the record may fail now. `deleteLocalFiles` tolerates that, and the overwriting must
  // go on regardless.
  phone.setDiskFull(true);
  await deleteLocalFiles("a.jpg", { created: "1", type: EMsgTypes.image });

  // Stills lie in a folder of their own, so both folders have to be listed.
  const folders = [media, still.slice(0, still.lastIndexOf("/"))];
  const left = (await Promise.all(folders.map(device.files.list))).flat();
  // Noise as long as the old content shows that the files were overwritten, not cut to nothing.
  expect(left.map(({ size }) => size)).toEqual([SECRET.length, SECRET.length]);
  for (const { path } of left) expect(await device.files.readText(path)).not.toBe(SECRET);
});

test("a file that another wipe takes meanwhile is no fault", async () => {
  await createMedia("a.jpg");
  // Taken before the spy replaces it, so that the mock can still ask for the real size.
  const { sizeOfFiles } = device.files;
  // The file goes after its size was read and before it is moved. `moveAside` then sees its move
  // fail, finds the path gone and carries on without an error.
  vi.spyOn(device.files, "sizeOfFiles").mockImplementationOnce(async (paths) => {
    const size = await sizeOfFiles(paths);
    await device.files.removeFiles(paths);
    return size;
  });
  await deleteLocalFiles("a.jpg", { created: "1", type: EMsgTypes.image });
  expect(await mediaNames()).toEqual([]);
  expect(await dbService.getPendingMediaUpdates()).toEqual([]);
});

// All three pictures share `created` "1". Records are unique by that field, so an album's carry
// the path too, as in "1:" followed by the path; otherwise fewer than three would be left to
// resume from.
test("the wipe of an album that was cut short is finished from its records, every picture", async () => {
  const album = ["a.jpg", "b.jpg", "c.jpg"];
  await createMedia(...album);
  const deletion = vi
    .spyOn(device.files, "removeFiles")
    .mockRejectedValue(new ExpectedError("killed"));
  await Promise.all(
    album.map((name) => deleteLocalFiles(name, { created: "1", type: EMsgTypes.multiImages })),
  );

  // Whoever is about to copy one mustn't take the noise for it.
  for (const name of album) expect(await device.files.exists(`${media}/${name}`)).toBe(false);
  const left = await device.files.list(media);
  expect(left.map(({ size }) => size)).toEqual(album.map(() => SECRET.length));
  for (const { path } of left) expect(await device.files.readText(path)).not.toBe(SECRET);
  // Deletion still fails here, so this attempt must keep all three records for the next one.
  await deleteMessageFiles(await dbService.getPendingMediaUpdates());
  expect(await dbService.getPendingMediaUpdates()).toHaveLength(3);

  // From here on files can be removed, and a record is dropped only once its file has gone.
  deletion.mockRestore();
  await deleteMessageFiles(await dbService.getPendingMediaUpdates());
  expect(await mediaNames()).toEqual([]);
  expect(await dbService.getPendingMediaUpdates()).toEqual([]);
});

// The same path is offered in each shape a message can have: as JSON with a `path`, as bare text
// and in an album's list.
test("no way of deleting lets a sender's path reach a folder or anything outside the media", async () => {
  const victims = [`${device.files.folders.documents}/notes.txt`, `${media}/stickers/cat.png`];
  for (const path of victims) await device.files.write(path, SECRET);

  // Most of these are turned away by `resolveInside`, but "stickers" lies within the media folder
  // and resolves. There, cat.png survives only because removal takes files and leaves folders
  // alone.
  for (const path of ["../notes.txt", `${media}/../notes.txt`, "..", ".", "stickers", "Yarvo/"]) {
    const messages = [
      { created: "1", type: EMsgTypes.image, content: JSON.stringify({ path }) },
      { created: "2", type: EMsgTypes.file, content: path },
      { created: "3", type: EMsgTypes.multiImages, content: JSON.stringify([path]) },
    ];
    await deleteMessageFiles(messages);
    await deleteMessageFilesWithoutAddingGarbage(messages);
    await deleteLocalFiles(path, { created: "4", type: EMsgTypes.voice });
  }
  // This climbs out of the wallpaper folder, so it resolves to nothing although the name ends at a
  // real file.
  await deleteWallpaperFromDirectorybyName("../stickers/cat.png");

  for (const path of victims) expect(await device.files.readText(path)).toBe(SECRET);
  expect(await dbService.getPendingMediaUpdates()).toEqual([]);
});

// The text holds the valid path of an existing file, so its type alone must protect kept.jpg. The
// broken album comes first to show that the messages behind it are still handled.
test("an unreadable content costs only its own files, and a text never names one", async () => {
  await createMedia("a.jpg", "b.mp3", "kept.jpg");
  await deleteMessageFilesWithoutAddingGarbage([
    { created: "1", type: EMsgTypes.multiImages, content: "[broken" },
    { created: "2", type: EMsgTypes.text, content: `${media}/kept.jpg` },
    { created: "3", type: EMsgTypes.multiImages, content: '["a.jpg"]' },
    { created: "4", type: EMsgTypes.voice, content: "b.mp3" },
  ]);
  expect(await mediaNames()).toEqual(["kept.jpg"]);
});
