/*
 * Exercises how a chat's looks are worked out from its own choice and the one for all chats, and
 * what removing a photo does to both. The tests write through saveForAllChats and saveForChat,
 * then read back through looksOf; some also look at globalState, the kept photos or the files on
 * the phone. All of them rely on the two conversations and the light theme that beforeEach sets
 * up.
 */
import { OTHER, phone, signInAs, withFreshDatabase } from "@testing/database";
import { beforeEach, expect, test } from "vitest";
import { globalState } from "@/core/globalState";
import { dbService } from "@/db";
import { type ChatLooks, looksOf, saveForAllChats, saveForChat } from "./choice";
import { photoWallpaper, solidWallpaper } from "./descriptor";
import { keepPhoto, ownPhotos, removePhoto, usesOf } from "./photos";

withFreshDatabase();

const PLAIN = { wallpaper: null, colors: "originalLight" };
/**
 * RED and BLUE differ in wallpaper and in colours, so a mixture shows which half came from the
 * chat and which from all chats.
 */
const RED: ChatLooks = { wallpaper: { ...solidWallpaper("#f00"), opacity: 0.25 }, colors: "ocean" };
const BLUE: ChatLooks = { wallpaper: solidWallpaper("#00f"), colors: "lilac" };

beforeEach(async () => {
  globalState.theme = "light";
  // A chat must be stored before it can have looks: saving for one that isn't rejects, as the full
  // disk test shows with "not begun".
  for (const chatId of ["one", "two"]) await dbService.addConversation({ chatId });
});

/**
 * Read from the directory itself, so a file left behind shows up even when ownPhotos no longer
 * lists the photo.
 */
const filesOfPhotos = async () =>
  (await phone.files.list(globalState.wallpaperDirectory)).map(({ name }) => name);

test("a chat has its own looks or those of all chats, and another account has neither", async () => {
  await saveForAllChats(RED);
  await saveForChat("one", BLUE);
  // An empty chat id asks for the looks of all chats. "two" has no choice of its own and falls
  // back to the same.
  expect([looksOf("one"), looksOf("two"), looksOf("")]).toEqual([BLUE, RED, RED]);
  expect(globalState).toMatchObject({ globalChatColors: "ocean", currentWallpaper: RED.wallpaper });

  signInAs(OTHER);
  expect(looksOf("")).toEqual(PLAIN);
});

test("a chat in other colours, or reset, follows the next wallpaper of all chats", async () => {
  await saveForAllChats(RED);
  // Only the colours differ from those of all chats, so only they become the chat's own. Once all
  // chats turn to BLUE, "one" has BLUE's wallpaper with its own "lilac", which together equal
  // BLUE.
  await saveForChat("one", { ...looksOf("one"), colors: "lilac" });
  await saveForChat("two", BLUE);
  // Saving a chat with exactly the looks of all chats is what resets it.
  await saveForChat("two", looksOf(""));
  await saveForAllChats(BLUE);
  expect(looksOf("one")).toEqual(BLUE);
  expect(looksOf("two").wallpaper).toEqual(BLUE.wallpaper);
});

test("a chat in another wallpaper alone follows the next colours of all chats", async () => {
  await saveForAllChats(RED);
  // The reverse case: the wallpaper is the chat's own, while the colours equal those of all chats
  // and so go from "ocean" to "ember" with them.
  await saveForChat("one", { ...looksOf("one"), wallpaper: BLUE.wallpaper });
  await saveForAllChats({ ...RED, colors: "ember" });
  expect(looksOf("one")).toEqual({ ...BLUE, colors: "ember" });
});

test("without a wallpaper for all chats there is none", async () => {
  await saveForAllChats(RED);
  await saveForAllChats(PLAIN);
  expect(looksOf("two")).toEqual(PLAIN);
  // globalState says "default" where looksOf says null.
  expect(globalState.currentWallpaper).toBe("default");
});

test("a full disk says so, and leaves all as it was", async () => {
  await saveForAllChats(RED);
  await saveForChat("one", RED);
  phone.setDiskFull(true);
  await expect(saveForAllChats(BLUE)).rejects.toThrow();
  await expect(saveForChat("one", BLUE)).rejects.toThrow();
  await expect(keepPhoto(new Blob(["x"]), "")).rejects.toThrow();
  // There is room again before the last expectation, so that its rejection comes from the chat
  // that isn't stored and not from the disk.
  phone.setDiskFull(false);

  expect([looksOf("one"), looksOf("")]).toEqual([RED, RED]);
  expect(globalState.currentWallpaper).toEqual(RED.wallpaper);
  // A photo that couldn't be kept leaves neither an entry nor a file.
  expect([await ownPhotos(), await filesOfPhotos()]).toEqual([[], []]);
  await expect(saveForChat("not begun", RED)).rejects.toThrow("isn't stored");
});

test("a removed photo is nobody's wallpaper any more, and its file is gone", async () => {
  const photo = await keepPhoto(new Blob(["photo"]), "one");
  const looks = { ...PLAIN, wallpaper: photoWallpaper(photo) };
  await saveForChat("two", looks);
  await saveForAllChats(looks);
  // "one" wears BLUE, so it isn't among the photo's uses and must come through the removal
  // unchanged.
  await saveForChat("one", BLUE);
  const uses = await usesOf(photo);
  expect(uses).toEqual({ forAll: true, chatIds: ["two"] });

  // The uses are looked up first and handed over; those places go back to PLAIN.
  await removePhoto(photo, uses);
  expect([looksOf("one"), looksOf("two"), looksOf("")]).toEqual([BLUE, PLAIN, PLAIN]);
  expect(globalState.currentWallpaper).toBe("default");
  expect([await ownPhotos(), await filesOfPhotos()]).toEqual([[], []]);
});
