/*
 * Runs the search in an open chat on test phones: what it finds, how short a text may be, where a
 * step goes after a match was erased, and what a closed chat holds back. Each test opens its own
 * phones and a session, and must call openSearch before searchChat, which otherwise returns at
 * once.
 */
import { chatOf, eventually, load as loadChatter, say, textsOf } from "@testing/phones/chatting";
import { openFriends, openServer } from "@testing/phones/messenger";
import { loadChats } from "@testing/phones/openChats";
import { expect, test } from "vitest";
import { EMsgTypes } from "@/wire/enums";
import type { MessageDraft } from "@/wire/records/message";

const load = async () => ({ ...(await loadChats()), ...(await import("./search")) });

async function openPhones() {
  const { ada, ben } = await openFriends(await openServer(), { load });
  const conversationId = chatOf(ada, ben);
  const add = (created: string, type: EMsgTypes, content: MessageDraft["content"]) =>
    ada.dbService.addMessage({
      ...{ conversationId, user: ben.userNumber, type, content },
      ...{ created, time: created },
    });
  return { ada, ben, conversationId, add };
}

test("a search in an open chat finds texts and captions", async () => {
  const { ada, ben, conversationId, add } = await openPhones();
  await add("1700000000001", EMsgTypes.text, "See you at the harbour");
  await add("1700000000002", EMsgTypes.image, { path: "a.jpg", text: "Harbour at dawn" });
  const chat = await ada.openSession(conversationId, ben);

  chat.openSearch();
  await ada.searchChat(chat, "harbour");
  const { hits } = chat.get().search;
  // Newest first, though stored oldest first. The capital in the stored words makes no difference.
  expect(hits.map(({ created }) => created)).toEqual(["1700000000002", "1700000000001"]);
  await ada.searchChat(chat, "lighthouse");
  expect(chat.get().search).toMatchObject({ hits: [], isInVain: true });
  // Two letters are too few, so the search is reset, and the vain one before it leaves no mark.
  await ada.searchChat(chat, "li");
  expect(chat.get().search.isInVain).toBeFalsy();
});

test("two letters are too few for a search, but a word of two signs or an emoji isn't", async () => {
  const { ada, ben, conversationId, add } = await openPhones();
  await add("1700000000001", EMsgTypes.text, "At eight 东京 👍");
  const chat = await ada.openSession(conversationId, ben);

  chat.openSearch();
  const found: Record<string, number> = {};
  // The blank counts towards the three signs, so "at " is searched and finds "At eight", but
  // blanks alone are not. The last two pass by their script or as an emoji, not by length.
  for (const typed of ["at", "at ", "   ", "东京", "👍"]) {
    await ada.searchChat(chat, typed);
    found[typed] = chat.get().search.hits.length;
  }
  expect(found).toEqual({ at: 0, "at ": 1, "   ": 0, 东京: 1, "👍": 1 });
});

test.each([
  ["a newer match", 2, 3],
  ["the shown match", 2, 2],
  ["the newest match, as it was shown,", 3, 3],
])("after %s was erased, the next step back skips none", async (_, shown, erased) => {
  const { ada, ben, conversationId, add } = await openPhones();
  const createdOf = (n: number) => `170000000000${n}`;
  for (const n of [0, 1, 2, 3]) await add(createdOf(n), EMsgTypes.text, `harbour ${n}`);
  const chat = await ada.openSession(conversationId, ben);
  chat.openSearch();
  await ada.searchChat(chat, "harbour");
  // The search itself shows the newest match, 3; one step back shows 2.
  if (shown < 3) await ada.showOlderMatch(chat);
  expect(chat.get().scrollRequest).toEqual({ created: createdOf(shown) });

  // The list of matches closes up. With 2 shown and 3 erased, 3 2 1 0 becomes 2 1 0, and the step
  // must go on to 1. With 3 shown and erased, the position has to fall to -1, so that the step to
  // 0 shows 2.
  await ada.dbService.getAnddeleteMessagesByArrayIds(conversationId, [createdOf(erased)]);
  await chat.reload();
  await ada.showOlderMatch(chat);
  expect(chat.get().scrollRequest).toEqual({ created: createdOf(shown - 1) });
});

test("what stands in a chat that can't be opened now is found neither in it nor from the chat list", async () => {
  const { ada, ben } = await openFriends(await openServer(), {
    load: async () => ({
      ...(await loadChatter()),
      ...(await load()),
      ...(await import("@/messaging/chats/storedLocks")),
      ...(await import("@/ui/home/list/findHits")),
    }),
  });
  await say(ben, ada, "the code is 4071");
  await eventually(() => textsOf(ada, ben)).toHaveLength(1);
  const chatId = chatOf(ada, ben);
  const chat = await ada.openSession(chatId, ben);
  chat.openSearch();
  // First in the chat itself, then from the chat list.
  async function isFound(): Promise<boolean[]> {
    await chat.reload();
    await ada.searchChat(chat, "4071");
    return [chat.get().search.hits.length > 0, (await ada.findHits("4071")).messages.length > 0];
  }

  // The offline lock closes the chat only without a connection, so both still find the message
  // here.
  await ada.dbService.updateConversationOfflineLock(chatId, true, ada.userNumber);
  expect(await isFound()).toEqual([true, true]);
  await ada.goOffline();
  expect(await isFound()).toEqual([false, false]);
  await ada.goOnline();
  await eventually(isFound).toEqual([true, true]);
  // This lock holds online as well.
  const lockedOut = { ...ada.NO_LOCKS, chatLockedForObj: { [ada.userNumber]: true } };
  await ada.mergeChatLocks(chatId, lockedOut, ada.userNumber);
  expect(await isFound()).toEqual([false, false]);
});
