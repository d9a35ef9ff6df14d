/*
 * Checks on a fresh database that a group's new picture survives a failed download: the first
 * fetch answers 503, the next update fetches again, and both local copies of the old picture are
 * gone at the end.
 */
import { phone, withFreshDatabase } from "@testing/database";
import { GROUP } from "@testing/messages";
import { expect, onTestFinished, test, vi } from "vitest";
import { getLocalFilePath, pathFinder } from "@/core/media/mediaPaths";
import { dbService } from "@/db";
import { updateGroup } from "./groups";

withFreshDatabase();

test("a new picture that can't be fetched at first comes with the next connection", async () => {
  const fetching = vi
    .spyOn(globalThis, "fetch")
    .mockImplementationOnce(async () => new Response("busy", { status: 503 }))
    .mockImplementation(async () => new Response("new"));
  onTestFinished(() => fetching.mockRestore());
  const [imageUrl, next] = ["https://yarvo.example/1", "https://yarvo.example/2"];
  const old = { imageUrl, thumbLocalUrl: "old.jpg" };
  const copies = [pathFinder(old.thumbLocalUrl), getLocalFilePath(imageUrl)];
  for (const copy of copies) await phone.files.write(copy, new TextEncoder().encode("old"));
  await dbService.addConversation({ chatId: GROUP, isGroup: true, ...old });
  const stored = async () =>
    (await dbService.getConversationsbyId(GROUP)) ?? expect.fail("The group is gone");

  await updateGroup(await stored(), { imageUrl: next });
  // The download runs in the background, so the test waits until the failing answer has been used
  // up.
  await expect.poll(() => fetching.mock.calls).toHaveLength(1);
  // No field changes here. The row's `thumbLocalUrl` was emptied with the new address, and that
  // alone makes `updateGroup` fetch again.
  await updateGroup(await stored(), {});
  const picture = async () => phone.files.readText(pathFinder((await stored()).thumbLocalUrl));
  await expect.poll(picture).toBe("new");
  for (const copy of copies) expect(await phone.files.exists(copy)).toBe(false);
});
