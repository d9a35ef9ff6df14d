import { chatOf } from "@testing/phones/chatting";
import { openFriends, openServer } from "@testing/phones/messenger";
import { loadChats } from "@testing/phones/openChats";
import { expect, test } from "vitest";
import { EMsgTypes } from "@/wire/enums";
import type { MessageDraft } from "@/wire/records/message";

const load = async () => ({ ...(await loadChats()), ...(await import("./search")) });

test("a search in an open chat finds texts and captions", async () => {
  const { ada, ben } = await openFriends(await openServer(), { load });
  const conversationId = chatOf(ada, ben);
  const add = (created: string, type: EMsgTypes, content: MessageDraft["content"]) =>
    ada.dbService.addMessage({
      ...{ conversationId, user: ben.userNumber, type, content },
      ...{ created, time: created },
    });
  await add("1700000000001", EMsgTypes.text, "See you at the harbour");
  await add("1700000000002", EMsgTypes.image, { path: "a.jpg", text: "Harbour at dawn" });
  const chat = await ada.openSession(conversationId, ben);

  chat.openSearch();
  await ada.searchChat(chat, "harbour");
  const { hits } = chat.get().search;
  expect(hits.map(({ created }) => created)).toEqual(["1700000000002", "1700000000001"]);
  await ada.searchChat(chat, "lighthouse");
  expect(chat.get().search).toMatchObject({ hits: [], isInVain: true });
  await ada.searchChat(chat, "li");
  expect(chat.get().search.isInVain).toBeFalsy();
});
