/*
 * Exercises the sticker, pack, category and wallpaper operations through `dbService`, on the
 * database that `withFreshDatabase` sets up. Most steps store and read through those operations;
 * `write` prepares a state that they don't offer. Switching accounts with `signInAs` shows what
 * belongs to one account and what all of them share.
 */
import { ME, OTHER, restartDatabase, signInAs, withFreshDatabase } from "@testing/database";
import { expect, test } from "vitest";
import { globalState } from "@/core/globalState";
import { dbService as db } from "@/db";
import { write } from "../engine/execute";

withFreshDatabase();

const DOWNLOADED = { path: "here", data: "", isDownloaded: true, isDownloadFailed: false };
const codes = (stickers: { stickerCode: string }[]) => stickers.map((one) => one.stickerCode);

test("sent stickers come first, and a second sync doesn't reset them", async () => {
  for (const [stickerSequence, stickerCode] of ["a", "b", "c"].entries()) {
    await db.addSticker({ stickerCode, stickerSequence, categoryCode: "cats" });
  }
  await db.updateStickerSentCount("c");
  await db.updateStickerDownloadStatus("c", DOWNLOADED);
  // Comes without a sequence or category. Were it to replace the stored row, "c" would drop out of
  // "cats" and lose its path.
  await db.addSticker({ stickerCode: "c" });

  // The stickers were added without a pack name and are found under "default".
  expect(codes(await db.getStickersByCategory("cats", "default"))).toEqual(["c", "a", "b"]);
  expect(await db.getRecentStickers()).toMatchObject([{ sentCount: 1, stickerPath: "here" }]);
  expect(await db.getStickers(0)).toHaveLength(3);
  expect(await db.getStickers(1)).toBeNull();

  signInAs(OTHER);
  expect(await db.getRecentStickers()).toEqual([]);
  expect(codes(await db.getStickersByCategory("cats", "default"))).toEqual(["a", "b", "c"]);
});

test("what the accounts of a phone had sent together stays with each of them", async () => {
  await db.addSticker({ stickerCode: "a" });
  await write("UPDATE stickers SET sentCount = 2, lastSent = '7'");
  for (const userNumber of [ME, OTHER]) await db.addUser({ userNumber });
  // With the recorded versions taken back, the restart has to turn the shared count on the sticker
  // row into a count for each account.
  await write("DELETE FROM version WHERE version > 1");
  await write("PRAGMA user_version = 0");
  await restartDatabase();
  for (const account of [ME, OTHER]) {
    signInAs(account);
    expect(await db.getRecentStickers()).toMatchObject([{ sentCount: 2, lastSent: "7" }]);
  }
});

test("a pack that comes again is updated, a category is not, and neither doubles", async () => {
  expect(await db.getStickerPacksByCategoryCode("cats")).toBeNull();
  for (const name of ["old", "new"]) {
    // In the first round there is no pack yet, so this changes nothing. In the second it marks the
    // "old" pack as downloaded, which storing "new" must undo.
    await db.updatePackIconDownloadStatus("p", DOWNLOADED);
    await db.addStickerPack({ packCode: "p", packName: name, categoryCode: "cats" });
    await db.addStickerCategory({ categoryCode: "cats", categoryName: name });
  }
  expect(await db.getStickerPacksByCategoryCode("cats")).toMatchObject([
    { packName: "new", packIconPath: "", isDownloaded: false },
  ]);
  expect(await db.getAllStickerCategories()).toMatchObject([{ categoryName: "old" }]);
});

test("the app's wallpapers are told from the art collection and from stickers", async () => {
  await db.addSticker({ stickerCode: "WLP-1", stickerType: "WALLPAPER" });
  await db.addSticker({ stickerCode: "WLP-ART-1", stickerType: "WALLPAPER" });
  // Has the code of an art wallpaper but the wrong type, so neither list may show it.
  await db.addSticker({ stickerCode: "WLP-ART-2", stickerType: "STICKER" });
  expect(codes(await db.getChatWallpaers())).toEqual(["WLP-1"]);
  expect(codes(await db.getArtWallpapers())).toEqual(["WLP-ART-1"]);
});

test("own photos belong to one account", async () => {
  await db.addWallpaper({ dateAdded: "1", fileName: "all.jpg", isGlobal: true });
  await db.addWallpaper({ dateAdded: "2", fileName: "one.jpg", chatId: "chat" });
  // "one.jpg" was added later but isn't global, so the older photo is the answer.
  expect(await db.getGlobalWallpaper()).toEqual({
    path: `${globalState.wallpaperDirectory}/all.jpg`,
  });
  signInAs(OTHER);
  expect(await db.getMyPhotosFromWallpapers()).toEqual([]);
  expect(await db.getWallpaperImageByDate("1")).toBeNull();
});
