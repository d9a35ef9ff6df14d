/*
 * Checks that a group's picture is kept only while the stored group still has that picture's
 * address, and only if it is no web page. Each test runs on a fresh database with `fetch`
 * replaced, so the download, the file and the stored row can be checked together.
 */
import { phone, withFreshDatabase } from "@testing/database";
import { GROUP } from "@testing/messages";
import { expect, onTestFinished, test, vi } from "vitest";
import { currentUserNumber } from "@/core/account";
import { dbService } from "@/db";
import { downloadDirectImage, downloadGroupImageAndUpdateToDb } from "./groups";

withFreshDatabase();

test("a group's picture that arrives after the next one doesn't take its place", async () => {
  // A new response for each call, as a body can be read only once and this test downloads twice.
  const fetching = vi
    .spyOn(globalThis, "fetch")
    .mockImplementation(async () => new Response("jpg"));
  onTestFinished(() => fetching.mockRestore());
  const [first, second] = ["https://yarvo.example/1", "https://yarvo.example/2"];
  await dbService.addConversation({ chatId: GROUP, isGroup: true, imageUrl: second });
  // The group already holds `second`, so the late `first` no longer matches its `imageUrl`: its
  // file is deleted again, and one file remains.
  for (const imageUrl of [second, first]) {
    await downloadGroupImageAndUpdateToDb({ chatId: GROUP, groupImage: imageUrl, imageUrl });
  }

  const group = await dbService.getConversationsbyId(GROUP);
  expect(group?.imageUrl).toBe(second);
  const files = await phone.files.list(`${phone.files.folders.documents}/Yarvo`);
  expect(files.map(({ name }) => name)).toEqual([group?.thumbLocalUrl]);
});

test("a group that is deleted while its picture arrives stays away", async () => {
  const groupImage = "https://yarvo.example/1";
  const fetching = vi.spyOn(globalThis, "fetch").mockResolvedValue(new Response("jpg"));
  onTestFinished(() => fetching.mockRestore());
  await dbService.addConversation({ chatId: GROUP, isGroup: true, imageUrl: groupImage });
  // Taken before the spy is set, so that the last check reads the real store.
  const { getConversationsbyId } = dbService;
  const reading = vi.spyOn(dbService, "getConversationsbyId");
  onTestFinished(() => reading.mockRestore());
  // Erases the chat between the read and the write. The caller gets the group as it was, with a
  // matching address, so it goes on to update a row that is gone.
  reading.mockImplementationOnce(async (...chat) => {
    const group = await getConversationsbyId(...chat);
    await dbService.eraseChatUpTo(GROUP, { upTo: Date.now() }, currentUserNumber());
    return group && { ...group };
  });
  await downloadGroupImageAndUpdateToDb({ chatId: GROUP, groupImage });
  expect(await getConversationsbyId(GROUP)).toBeNull();
});

test("a network's sign-in page isn't kept as a group's picture", async () => {
  const page = new Response("<html>", { headers: { "Content-Type": "text/html" } });
  const fetching = vi.spyOn(globalThis, "fetch").mockResolvedValue(page);
  onTestFinished(() => fetching.mockRestore());
  await expect(downloadDirectImage("https://yarvo.example/3")).rejects.toThrow("Somebody else");
});
