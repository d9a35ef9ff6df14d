/*
 * Checks what the reading methods of `dbService` return from a real database: pages of a chat,
 * pending messages, the gallery, counts, and what a linked device is sent. Each test stores
 * messages whose small numbers serve as their times, calls a read and compares the numbers that
 * come back through `moments`. The order of the arguments to `store` matters in several tests,
 * because arrival and time are meant to disagree there. Rows are stored for the signed-in account,
 * which one test switches to show that the reads keep accounts apart.
 */
import { ME, OTHER, signInAs, storeRow, withFreshDatabase } from "@testing/database";
import {
  at,
  CHAT,
  GROUP,
  moments,
  OTHER_CHAT,
  own,
  read,
  received,
  store,
} from "@testing/messages";
import { describe, expect, test } from "vitest";
import { dbService } from "@/db";
import { bytesToUtf8 } from "@/wire/bytes";
import { createChatID } from "@/wire/chatId";

withFreshDatabase();

/**
 * Counts from zero: `upTo(3)` is [0, 1, 2].
 */
const upTo = (count: number) => Array.from({ length: count }, (_, index) => index);
const call = (ms: number, conversationId = CHAT) =>
  received(ms, { type: "acceptedCall", conversationId });

describe("pages", () => {
  test("give every message once and in order, however late it came", async () => {
    const late = (ms: number) => ms % 10 === 0;
    // The 13 multiples of ten arrive after the other 117, so the order of arrival differs from
    // that of time.
    const arrivals = [...upTo(130).filter((ms) => !late(ms)), ...upTo(130).filter(late)];
    await store(...arrivals.map((ms) => received(ms)));

    const first = await dbService.getConversationsFirstChunk(CHAT);
    expect([first.data.length, first.hasOlder]).toEqual([50, true]);
    const held = first.data;
    // 130 messages less the first 50 leave 80, which is four pages of 20. The fourth takes the
    // last ones and so already reports nothing older; the fifth is empty.
    for (const hasOlder of [true, true, true, false, false]) {
      // Pages end at 80, 60, 40, 20 and 0, each a late arrival. The id handed over therefore
      // belongs to a row stored after most of the older messages, and a page cut by id alone would
      // repeat some of those already held.
      const page = await dbService.loadMoreMessages(CHAT, held.at(-1)?.id ?? 0, 20);
      expect(page.hasOlder).toBe(hasOlder);
      held.push(...page.data);
    }
    expect(moments(held)).toEqual(upTo(130).reverse());
  });

  test("reload what is held and reach back, without a gap, to what came late", async () => {
    await store(received(1), received(3), received(4));
    const oldestHeld = await read(received(4));
    // Message 2 arrives after the oldest held one, 4, but is older by time. The reload has to go
    // back to it and take in 3, which lies between; 1 is older still and was there before, so it
    // stays out.
    await store(own(6), received(2));
    const { data } = await dbService.getUpdatedMessagesTillLastId(CHAT, oldestHeld.id);
    expect(moments(data)).toEqual([6, 4, 3, 2]);
  });

  test("show each author's first message of a time, and neither reactions nor hidden calls", async () => {
    await store(own(1), received(1), received(2, { type: "reaction" }), call(3), received(4));
    // This one has a `created` of its own but shares author and time with message 4, so the page
    // shows 4 alone.
    await store(received(5, { time: at(4) }));
    await dbService.hideCallLogsInChat(CHAT);

    const page = await dbService.getConversationsFirstChunk(CHAT);
    expect(page).toMatchObject({
      hasOlder: false,
      data: [{ created: at(4) }, { created: at(1), isMine: false }, { created: at(1), user: ME }],
    });
    // With `true` the reaction at 2 is returned as well, while the hidden call at 3 and the
    // repeated time stay out.
    expect(moments((await dbService.getConversationsFirstChunk(CHAT, true)).data)).toEqual([
      4, 2, 1, 1,
    ]);
    // Places count from the newest shown message: 4 is at 0 and 1 follows it. The reaction at 2
    // isn't shown and 9 doesn't exist, so both give -1.
    const places = [4, 1, 2, 9].map((ms) => dbService.getRepliedMessageIndex(CHAT, at(ms)));
    expect(await Promise.all(places)).toEqual([0, 1, -1, -1]);
  });

  test("around an older message begin with the newest, and leave no gap beside it", async () => {
    await store(...upTo(400).map((ms) => received(ms)));
    // Both ends are included: `downFrom(3, 1)` is [3, 2, 1].
    const downFrom = (newest: number, oldest: number) =>
      upTo(newest - oldest + 1).map((step) => newest - step);
    const far = await dbService.getMessagesAround(CHAT, at(200));
    // The window reaches 149 messages to either side of 200, from 349 down to 51. The newest, 399,
    // still leads the list, although 398 to 350 are left out.
    expect(moments(far.data)).toEqual([399, ...downFrom(349, 51)]);
    const near = await dbService.getMessagesAround(CHAT, at(390));
    // 149 above 390 would pass the newest message, so the list runs unbroken from 399 down to 390
    // - 149 = 241.
    expect(moments(near.data)).toEqual(downFrom(399, 241));
    const gone = await dbService.getMessagesAround(CHAT, "1");
    // No message has this `created`, so the answer is the newest 50, as on a first page.
    expect(moments(gone.data)).toEqual(downFrom(399, 350));
  });

  test("sum up calls and notices from the third on", async () => {
    // The chat gets two calls, one short of a summary, and the group three.
    await store(call(1), call(2), received(3), ...[1, 2, 3].map((ms) => call(ms, GROUP)));
    const none = { callLogsCount: 0, created: "", previousCreated: "" };
    const three = { callLogsCount: 3, created: at(3), previousCreated: at(2) };
    expect(await dbService.getConversationsFirstChunk(CHAT)).toMatchObject(none);

    // Erased for everyone, message 3 counts as a notice and brings the chat's two calls to three.
    await dbService.getAnddeleteMessagesByArrayIdsForEveryOne(CHAT, [at(3)]);
    expect(await dbService.getConversationsFirstChunk(CHAT)).toMatchObject(three);
    expect(await dbService.getUpdatedMessagesTillLastId(CHAT, 0)).toMatchObject(none);
    // The group has its three calls, yet the first page gives no summary of them; the older page
    // below does.
    expect(await dbService.getConversationsFirstChunk(GROUP)).toMatchObject(none);
    expect(await dbService.loadMoreMessages(GROUP, 1000, 20)).toMatchObject(three);
  });
});

test("pending are the own unsent messages, oldest first", async () => {
  const unsent = { isMsgSent: false };
  // 5 is stored before 1, so the expected [1, 5] can't come from the order of arrival. Left out
  // are 2, which was sent, 3 in the chat with oneself, 6 without content and 7 from someone else.
  await store(
    own(5, { ...unsent, conversationId: OTHER_CHAT }),
    own(1, unsent),
    own(2),
    own(3, { ...unsent, conversationId: createChatID(ME, ME) }),
    own(6, { ...unsent, content: "" }),
    received(7),
  );

  expect(moments(await dbService.getPendingMessages())).toEqual([1, 5]);
  expect(moments(await dbService.getPendingMessagesByGroupId(CHAT))).toEqual([1]);
  expect(await dbService.getPendingMessageByCreated(own(2))).toBeNull();
});

test("the gallery holds what is on the phone and here to stay", async () => {
  const image = { type: "image", content: "Yarvo/a.jpg" };
  const here = { ...image, isMediaDownloaded: true };
  await store(
    received(1, here),
    own(2, { ...image, isMediaUploaded: true }),
    received(3, image),
    received(4, { ...here, messageType: "bubble" }),
    received(5, { ...here, metaData: { viewOnce: true } }),
    received(6, { ...here, isMediaAvailable: false }),
    own(7, { ...image, isMediaUploaded: true, myOwnSyncMessage: true }),
    own(8, { ...here, isMediaUploaded: true, myOwnSyncMessage: true }),
  );
  const gallery = await dbService.getMediaMsgs(CHAT);
  // An upload shows that an own file is on this phone, unless the message was synced from another
  // device: 7 is missing for that reason, and 8 is there because it was downloaded too.
  expect(moments(gallery)).toEqual([1, 2, 8]);

  // The viewer opens on a few of thousands of pictures, and follows what becomes of them.
  const [, middle] = gallery;
  if (!middle) throw new Error("The gallery is empty");
  expect(moments(await dbService.getMediaAround(middle, 1))).toEqual([2, 8]);
  const ids = gallery.map(({ id }) => id);
  await dbService.deleteMessagebyCreated(middle);
  // Only the ids passed in are looked at: 2 has been deleted, and 8, though still stored, wasn't
  // asked about.
  expect(moments(await dbService.getMediaLeft(CHAT, ids.slice(0, 2)))).toEqual([1]);
});

test("messages to a stranger are counted up to the limit", async () => {
  await store(...upTo(5).map((ms) => own(ms)), call(6));
  const counts = await dbService.getMessagesDataForUnknownQuon(CHAT);
  // Five own messages are stored, but counting stops at 3. The received call doesn't count as a
  // message of the other side.
  expect(counts).toMatchObject({ myMessagesCount: 3, otherMessagesCount: 0 });
});

test("another account finds nothing, in the form that each caller tests for", async () => {
  // Four calls would be enough for a summary, so the empty one expected below shows that calls are
  // kept to their account too.
  await store(own(1, { isMsgSent: false }), ...[2, 3, 4, 5].map((ms) => call(ms)));
  // Taken before the switch, so that the lookup by id asks for a row that does exist.
  const { id } = await read(own(1));
  signInAs(OTHER);

  const page = { hasOlder: false, data: [], callLogsCount: 0, created: "", previousCreated: "" };
  // Building this list starts the reads, hence the switch of account above it. Each is paired with
  // its own form of nothing: null, [], 0, {} or an empty page.
  const reads: [Promise<unknown>, unknown][] = [
    [dbService.getMessagebyCreated(own(1)), null],
    [dbService.getSingleMessageById(id), null],
    [dbService.getConversationLastMessage(CHAT), null],
    [dbService.getAdminInviteMessage(CHAT), null],
    [dbService.getPendingMessages(), null],
    [dbService.getMessagesHeightOffset(CHAT), null],
    [dbService.getLogMessagesCount(CHAT), null],
    [dbService.getNotDownloadedMediaMessagesForSpecialNumbers([ME]), null],
    [dbService.getMessagebyChatId(CHAT), []],
    [dbService.getMessagesByPaging(CHAT, 100, 10), []],
    [dbService.getGroupMessagesBycreated(CHAT, [at(1)]), []],
    [dbService.getDeletedMessagebyCreated(CHAT, [at(1)]), []],
    [dbService.getMessagebyCreatedIds(CHAT, [at(1)]), []],
    [dbService.checkMessagePresentOrNot(CHAT), 0],
    [dbService.getConversationsFirstChunk(CHAT), page],
    [dbService.getUpdatedMessagesTillLastId(CHAT, 0), page],
    [dbService.loadMoreMessages(CHAT, 100, 10), page],
    [dbService.getLast50Messages(), {}],
    [dbService.getTotalConversationsCountForSync(), 0],
  ];
  expect(await Promise.all(reads.map(([result]) => result))).toEqual(
    reads.map(([, empty]) => empty),
  );
});

test("a linked device gets the newest 500 messages of each listed chat, pinned chats first", async () => {
  await dbService.addConversation({ chatId: CHAT, updated: at(0) });
  await dbService.addConversation({ chatId: OTHER_CHAT, updated: at(0), chatPinTime: at(0) });
  await store(...upTo(503).map((ms) => received(ms)), received(1, { conversationId: GROUP }));

  const messages = await dbService.getLast50Messages();
  // OTHER_CHAT is listed but has no messages, GROUP has one but isn't listed; neither gets a key.
  expect(Object.keys(messages)).toEqual([CHAT]);
  expect(moments(messages[CHAT] ?? [])).toEqual(upTo(503).slice(3));
  const asJson = JSON.stringify(messages[CHAT]?.slice(-3)).slice(1, -1);
  // The space must exceed the joined text by one byte. With exactly `asJson.length` the oldest of
  // the three messages is dropped whole, never cut.
  const room = asJson.length + 1;
  const inRoomOf = async (bytes: number, most = 500) =>
    bytesToUtf8(await dbService.getNewestMessagesAsJson(CHAT, { most, space: bytes }));
  expect(await inRoomOf(room)).toBe(asJson);
  expect(JSON.parse(`[${await inRoomOf(room - 1)}]`)).toEqual(messages[CHAT]?.slice(-2));
  expect(JSON.parse(`[${await inRoomOf(room, 1)}]`)).toEqual(messages[CHAT]?.slice(-1));
  expect(await dbService.getConversationsAndMessagesCount()).toMatchObject([
    { chatId: OTHER_CHAT, messageCount: 0 },
    { chatId: CHAT, messageCount: 503 },
  ]);
});

test("a linked device hears when its messages and settings were changed, and nothing of older ones", async () => {
  await dbService.addConversation({ chatId: CHAT });
  await store(received(1), received(2), received(3));
  const change = { conversationId: CHAT, type: "edit", user: OTHER, created: at(9), time: at(9) };
  // One and the same change is noted about four things, so the notes differ by what they are about
  // and not by their time.
  for (const about of [at(1), at(2), at(3), "setting"]) {
    await dbService.noteIfLatest(change, about, ME);
  }
  // `newest: 2` limits the notes to those about messages 2 and 3. The one about a setting belongs
  // to no message and comes along regardless.
  const notes = (await dbService.getChangeNotes(ME, { newest: 2 }))[CHAT] ?? [];
  expect(notes.map(({ messageId }) => messageId).toSorted()).toEqual([
    `${at(2)} edit`,
    `${at(3)} edit`,
    "setting edit",
  ]);
});

test("held server messages go only once they have been stored", async () => {
  for (const id of [1, 2]) await storeRow("s_messages", { id });
  // Has the same id as the message deleted next, but in the group table, where it must survive.
  await storeRow("s_group_messages", { id: 1, conversationId: GROUP });
  await dbService.deleteServerMessages({ messageIds: [1] });
  expect(await dbService.getUnProcessedMessages()).toMatchObject([{ id: 2 }]);
  expect(await dbService.getGroupUnProcessedMessages()).toMatchObject([
    { chatId: GROUP, groupId: GROUP },
  ]);
});
