import { chatOf, eventually } from "@testing/phones/chatting";
import { openFriends, openServer } from "@testing/phones/messenger";
import { type ChatPhone, loadChats, openChatWith } from "@testing/phones/openChats";
import { expect, test, vi } from "vitest";

const load = async () => ({
  ...(await loadChats()),
  ...(await import("./composer")),
  ...(await import("./composition")),
});

test.each([
  ["before it was stored comes back", false, "Six, at the bay"],
  ["right after doesn't come back beside its message", true, ""],
])("a text whose app was killed %s", async (_, isStored, shown) => {
  const { ada, ben } = await openFriends(await openServer(), { load });
  const chatId = chatOf(ada, ben);
  async function openComposer(phone: ChatPhone & Awaited<ReturnType<typeof load>>) {
    const session = await openChatWith(phone, ben);
    return phone.createComposer({ ...session, chatId, me: ada.userNumber });
  }

  const composer = await openComposer(ada);
  composer.write(ada.compositionOf(["Six, at the bay"]));
  const { addMessage } = ada.dbService;
  const storing = vi.spyOn(ada.dbService, "addMessage").mockImplementation(async (...message) => {
    if (isStored) await addMessage(...message);
    return new Promise(() => {});
  });
  composer.saveDraft();
  void composer.submit();
  expect(composer.get().value).toBe("");
  await eventually(() => storing).toHaveBeenCalledOnce();
  const rows = () => ada.dbService.getMessagebyChatId(chatId);
  await eventually(rows).toHaveLength(isStored ? 1 : 0);

  // Opened once more meanwhile, the chat has nothing to bring back.
  const reopened = await openComposer(ada);
  reopened.restoreDraft();
  await ada.device.settings.flush();
  expect(reopened.get().value).toBe("");

  const restarted = await ada.restart();
  const next = await openComposer(restarted);
  next.restoreDraft();
  const kept = restarted.prefs.caption.of(chatId, ada.userNumber);
  await eventually(() => kept.get().value ?? "").toBe("");
  expect(next.get().value).toBe(shown);
});
