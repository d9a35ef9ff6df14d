/*
 * Checks how reports about messages change their stored rows: delivered, not delivered, read,
 * seen, opened. Each test stores a few rows, sends reports or repairs through `dbService`, and
 * reads the outcome back through the same service. Small numbers stand for moments: `at` turns one
 * into the stamp that serves as id or time, and `moments` turns rows back into numbers for
 * comparison. Where the present matters, `Date.now` is replaced for the length of the test.
 */
import { FRIEND, ME, OTHER, withFreshDatabase } from "@testing/database";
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
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { dbService } from "@/db";
import type { MessageRecord } from "@/wire/records/message";

// The tests use the same ids over and over, `own(1)` above all, so rows left by an earlier one
// would spoil the results.
withFreshDatabase();

/**
 * Filters in memory over the messages of all chats, so a change that strays into another chat
 * shows up too. The numeric sort makes the result independent of the order in which rows are read;
 * the default sort would compare them as text.
 */
async function those(matches: (message: MessageRecord) => unknown): Promise<number[]> {
  return moments((await dbService.getAllMessages()).filter(matches)).sort((a, b) => a - b);
}

const delivered = () => those((message) => message.lastDelivered);
const marked = () => those((message) => message.isLastMessageDelivered);
/**
 * `content` names the message that arrived, while `created` is the moment of the report itself.
 */
const report = (ms: number) =>
  dbService.updateMessageLastDelivered({ conversationId: CHAT, content: at(ms), created: at(100) });

describe("a delivery report", () => {
  test("covers the sent messages up to the reported one, in its own chat", async () => {
    // Message 2 never went out and 3 is the friend's, so a report for 4 may cover only 1 and 4.
    await store(own(1), own(2, { isMsgSent: false }), received(3), own(4), own(5));
    // The other chat has a message with the very id that is reported. It would turn up as a second
    // 4 if the chat weren't compared.
    await store(own(0, { conversationId: OTHER_CHAT }), own(4, { conversationId: OTHER_CHAT }));
    await report(4);
    expect(await delivered()).toEqual([1, 4]);
    expect(await marked()).toEqual([4]);
    await report(5);
    expect(await marked()).toEqual([5]);
  });

  test("for an older message never moves the marker back, but counts for one sent late", async () => {
    await store(own(1), own(2, { isMsgSent: false }), own(3));
    await report(3);
    // Message 2 goes out only after the marker has reached 3. Its own report must then count as a
    // delivery, though the later marker keeps it from becoming the marked one.
    await dbService.updateOnlyOneMessageByCreated(own(2));
    await Promise.all([report(2), report(1)]);
    expect(await delivered()).toEqual([1, 2, 3]);
    expect(await marked()).toEqual([3]);
  });

  test("says when the first of the friend's devices had the message, even if it comes again or last", async () => {
    await store(own(1));
    // 30 fills the empty field, 20 is earlier and replaces it, and the second 30 is later and
    // changes nothing.
    for (const reportedAt of [30, 20, 30]) {
      await dbService.updateMessageDeliveredTime(CHAT, [at(1)], { reportedAt, account: ME });
    }
    expect((await read(own(1))).deliveredTime).toBe(20);
  });
});

test("a message that never went out stays in the queue, whatever follows it", async () => {
  await store(own(1), own(2, { isMsgSent: false }), own(3, { isMsgSent: false }), own(4), own(9));
  // Message 3 now has a sent time, though its sent flag is still off. That is enough to take it
  // out of the queue, so only 2 is left pending.
  await dbService.updateMessgeSentTime(own(3));
  await report(1);
  await dbService.getMessagesByChatIdAndUpdateLastDelivered(CHAT, false);
  await dbService.patchForMediaUploadingCrash();

  expect(moments(await dbService.getPendingMessages())).toEqual([2]);
  expect(await delivered()).toEqual([1]);
});

// The same report comes once as a bare id and once as the JSON text of a list. The list names all
// four rows, yet only the first qualifies: 2 is the friend's, 3 is in another chat and 4 is a
// reaction.
test.each([at(1), JSON.stringify([at(1), at(2), at(3), at(4)])])(
  "the not-delivered report %s reaches own messages of its chat, until they are sent again",
  async (content) => {
    await store(
      own(1),
      received(2),
      own(3, { conversationId: OTHER_CHAT }),
      own(4, { type: "reaction" }),
    );
    // The report sets both flags, so sending again has to put both right before this comes out
    // empty.
    const failed = () =>
      those((message) => !message.isMessageDelivered || message.isMediaDeliveryFailed);
    await dbService.updateMessageNotDelivered({ conversationId: CHAT, content });
    expect(await failed()).toEqual([1]);
    await dbService.updateIsMessageDeliveredOnResend(own(1));
    expect(await failed()).toEqual([]);
  },
);

test("a read mark reaches up to its message", async () => {
  await store(received(1), received(2), received(3), received(0, { conversationId: GROUP }));
  // Its sender has given it an id that lies ahead.
  await store(received(4, { time: at(2) }));
  await dbService.updateSeenUnreadTillMessageId(received(2));
  // Message 4 counts as read because its time is 2, whatever its id says. Message 3 came later,
  // and 0 belongs to another chat.
  expect(await those((message) => !message.renderTime)).toEqual([0, 3]);
  // Written before the message that was read, and held up until after it.
  await store(received(1, { user: OTHER, created: at(1), time: at(4) }));
  await dbService.updateSeenUnreadTillMessageId(received(2));
  // Message 3 and the one held up. The latter has an early id, but its time of 4 lies after the 2
  // up to which the chat was read.
  expect(await dbService.getUnreadConversationCountById(CHAT)).toBe(2);
});

test.each(["image", "sticker"])(
  "what was written while the clock ran ahead comes last in its chat once that is set, in its order (last: %s)",
  async (type) => {
    await dbService.addConversation({ chatId: CHAT, chatContainIDs: [ME, FRIEND] });
    await store(
      own(900_000, { type, isMsgSent: false }),
      own(800_000, { type: "image" }),
      received(50),
    );
    // With the clock at 100, the stamps 900,000 and 800,000 lie ahead and 50 doesn't. The earlier
    // of the two gets 100 and the later 101, which keeps their order although they were stored the
    // other way round. Only `time` changes; the ids in `created` stay.
    const clock = vi.spyOn(Date, "now").mockReturnValue(Number(at(100)));
    // Registered at once, so that the real clock comes back even if an expectation fails.
    onTestFinished(() => clock.mockRestore());
    await dbService.mendStampsAhead(ME);
    const { data } = await dbService.getConversationsFirstChunk(CHAT);
    expect(data.map(({ created, time }) => [created, time])).toEqual([
      [at(900_000), at(101)],
      [at(800_000), at(100)],
      [at(50), at(50)],
    ]);
    expect(dbService.getLastMessageForChatInPreferences(CHAT)?.time).toBe(at(101));
    expect(dbService.getCachedConversationById(CHAT)?.updated).toBe(at(101));
  },
);

describe("a disappearing message", () => {
  const bubble = { messageType: "bubble", duration: 10 };

  test("starts its timer with the first seen report, and its quotes learn of it", async () => {
    await store(
      own(1, bubble),
      received(2, { metaData: { replyingTo: at(1) } }),
      received(3, bubble),
    );
    await dbService.updateBubbleMessageSeen(own(1), at(50));
    // The second report returns the row with the time of the first, 50, not 90.
    const again = await dbService.updateBubbleMessageSeen(own(1), at(90));

    expect(again).toMatchObject([{ isBubbleMsgSeen: true, bubbleMessageAddedTime: at(50) }]);
    expect(await those((message) => message.isRepliedBubbleMessageSeen)).toEqual([2]);
    // A seen report concerns own messages only, so one for the friend's message changes nothing.
    expect(await dbService.updateBubbleMessageSeen(received(3), at(50))).toEqual([]);
  });

  test("that was opened while the clock ran ahead counts from when that was set", async () => {
    // One was opened at 0 and the other a day ahead. With the clock at 1000, the first keeps its
    // start and the second starts at 1000.
    const opened = [0, 86_400_000].map((ms, index) =>
      received(index, { ...bubble, bubbleMessageAddedTime: at(ms) }),
    );
    await store(...opened);
    const clock = vi.spyOn(Date, "now").mockReturnValue(Number(at(1000)));
    onTestFinished(() => clock.mockRestore());
    await dbService.mendStampsAhead(ME);
    const started = opened.map(async (row) => (await read(row)).bubbleMessageAddedTime);
    expect(await Promise.all(started)).toEqual([at(0), at(1000)]);
  });

  test("runs out a millisecond after its lifetime, and guards its chat until it is cleared", async () => {
    const running = { ...bubble, bubbleMessageAddedTime: at(0) };
    const inGroup = received(1, { ...running, conversationId: GROUP });
    // Message 3 hasn't been opened, so its timer isn't running, and 4 has a duration of 0. Neither
    // is ever listed as expired.
    await store(
      inGroup,
      received(2, running),
      received(3, bubble),
      received(4, { ...running, duration: 0 }),
    );
    // The duration of 10 is in seconds. Started at 0, it is still running at 10,000 ms and has run
    // out at 10,001.
    const clock = vi.spyOn(Date, "now").mockReturnValue(Number(at(10_000)));
    onTestFinished(() => clock.mockRestore());
    expect(await dbService.getExpiredGroupBubbleMessages()).toEqual([]);

    clock.mockReturnValue(Number(at(10_001)));
    expect(moments(await dbService.getExpiredGroupBubbleMessages())).toEqual([1]);
    expect(moments(await dbService.getExpiredGroupBubbleMessages(CHAT))).toEqual([2]);
    // Having run out isn't enough: the message counts as active until the call below has emptied
    // its content.
    expect(await dbService.hasActiveBubbleMessages(GROUP)).toBe(true);
    await dbService.updateMessageIsSeenBit(inGroup);
    expect(await dbService.hasActiveBubbleMessages(GROUP)).toBe(false);
    expect((await read(inGroup)).content).toBe("");
  });
});

test("an opened view-once message keeps its other metadata, even if that was encoded twice", async () => {
  await store(own(1));
  // Parsing this once gives a string, not an object. The update has no WHERE, which is harmless
  // with a single row stored.
  const twice = JSON.stringify(JSON.stringify({ viewOnce: true }));
  await dbService.ExecuteQuery("WRITE", "UPDATE messages SET metaData = ?", [twice]);

  const opened = await dbService.updateViewOnceOpened(own(1));
  expect(opened?.metaData).toEqual({ viewOnce: true, viewOnceViewed: true });
  expect(await read(own(1))).toEqual(opened);
  // The same id in another chat is no match, so the result is null.
  expect(await dbService.updateViewOnceOpened(own(1, { conversationId: OTHER_CHAT }))).toBeNull();
});
