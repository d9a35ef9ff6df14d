/*
 * Plays two phones against a test server to check what happens when messages come twice, late, out
 * of order or in the same millisecond. Most tests make envelopes by hand with `envelopeFor` and
 * feed them straight to the receiving phone, which lets them choose the time, key and order.
 * Others go through the server's inbox or the line between the phones. What counts is the rows
 * that are left in the chat afterwards.
 */
import {
  type Chatter,
  caughtUp,
  chatOf,
  envelopeFor,
  eventually,
  type HandMade,
  noteCall,
  rowsOf,
  say,
  sendByHand,
  textsOf,
  twoFriends,
} from "@testing/phones/chatting";
import { expect, test, vi } from "vitest";
import { EMsgTypes as Type } from "@/wire/enums";
import type { MessageRecord } from "@/wire/records/message";

const DAY = 86_400_000;
const TEXT = { type: Type.text, sealed: "secret" };

type Removal = (phone: Chatter, row: MessageRecord) => Promise<unknown>;

const eraseForMe: Removal = ({ dbService }, row) =>
  dbService.getAnddeleteMessagesByArrayIds(row.conversationId, [row.created]);

/**
 * Each way for a row to go, with the message to try it on. A new way of removing rows belongs
 * here, and the first test then covers it.
 */
const REMOVALS: Record<string, [HandMade, Removal]> = {
  "erased for me": [TEXT, eraseForMe],
  "erased on another device": [
    TEXT,
    ({ dbService }, row) =>
      dbService.getAnddeleteMessagesByArrayIdsForMe(row.conversationId, [row.created]),
  ],
  "run out": [
    { ...TEXT, messageType: "bubble", duration: 5 },
    ({ messagesService }, row) =>
      messagesService.clearExpiredBubbleMessagesForChat(row.conversationId, [row]),
  ],
  "erased for everyone, and its tombstone cleared": [
    TEXT,
    async ({ dbService }, { conversationId, created }) => {
      // The first call leaves a tombstone and the second clears it, so no row is left in the chat
      // to show that the message was here.
      await dbService.getAnddeleteMessagesByArrayIdsForEveryOne(conversationId, [created]);
      await dbService.clearClutterMessagesWithConversationId(conversationId);
    },
  ],
  "a call that was deleted from the log": [
    { type: Type.missedCall, sealed: { id: "call", from: "111111111" } },
    ({ dbService }) => dbService.deleteAllCallLogs(),
  ],
  "a notice that was closed": [
    { type: Type.offlineLock, content: { isLocked: false } },
    ({ dbService }, row) => dbService.deleteMessagebyCreated(row),
  ],
  purged: [
    { ...TEXT, created: String(Date.now() - 2 * DAY) },
    async ({ dbService, userNumber }, row) => {
      // On another device, or it would stay for a day from now.
      await dbService.updateSeenUnreadTillMessageId(row);
      // DAY / 1000 is 86,400, a day in seconds. The row is two days old, so it is past that age.
      await dbService.purgeMessages(userNumber, DAY / 1000);
    },
  ],
};

test("a message that is delivered again stays gone, however it went", async () => {
  const { ada, ben } = await twoFriends();
  await ben.dbService.addConversation({ chatId: chatOf(ada, ben) });
  for (const [name, [message, remove]] of Object.entries(REMOVALS)) {
    const envelope = await envelopeFor(ada, ben, message);
    await ben.messagesService.chatConfigEventReceived(envelope);
    // Each round ends with an empty chat, so the one row here is the message just delivered.
    const [row] = await rowsOf(ben, ada);
    if (!row) throw new Error(`Never stored: ${name}`);
    await remove(ben, row);

    // The same envelope comes back by both roads, live and then in a batch, as each has to
    // recognise it.
    await ben.messagesService.chatConfigEventReceived(envelope);
    await ben.messagesService.processAllMessages([envelope.message]);
    expect(await rowsOf(ben, ada), name).toEqual([]);
    expect(await ben.dbService.getUserData("callLogs"), name).toEqual([]);
  }

  // This message is older than the purged one, but was never seen.
  const late = { ...TEXT, created: String(Date.now() - 3 * DAY) };
  await ben.messagesService.chatConfigEventReceived(await envelopeFor(ada, ben, late));
  // It is three days old and the purged one two. Refusing everything up to the time of the purged
  // one would lose it.
  expect(await textsOf(ben, ada)).toEqual(["secret"]);
});

test("what another device of the account did before an erasure stays out, and goes with one", async () => {
  const { server, ada, ben } = await twoFriends();
  const chatId = chatOf(ada, ben);
  const logData = { id: noteCall(server, ben, ada), from: ben.userNumber };
  const notices = (): [Chatter, HandMade][] => [
    [ben, { type: Type.bubbleMessageSetting, metaData: { bubbleDuration: 60 } }],
    [ben, { type: Type.screenShotProtection, content: { chatLockedForObj: {} } }],
    // Ben placed the call on another device, and Ada ended it.
    [ada, { type: Type.acceptedCall, sealed: { callDuration: { secs: 1 }, logData } }],
  ];
  // These are made before the erasure and delivered after it, so their times lie within what it
  // covers.
  const late = await Promise.all(
    notices().map(([from, notice]) => envelopeFor(from, from === ada ? ben : ada, notice)),
  );
  const erase = (upTo: number) =>
    ben.dbService.eraseChatUpTo(
      chatId,
      { upTo, seenUpTo: upTo, madeElsewhere: true },
      ben.userNumber,
    );
  await ben.dbService.addConversation({ chatId });
  await erase(ben.getUniqueMessageTime());
  for (const envelope of late) await ben.messagesService.chatConfigEventReceived(envelope);
  expect(await rowsOf(ben, ada)).toEqual([]);

  // The time on the right is taken once, and the clock is polled until it has passed it. Notices
  // made sooner could fall within the erasure and be kept out.
  await eventually(() => Date.now()).toBeGreaterThan(ben.getUniqueMessageTime());
  for (const [from, notice] of notices()) {
    const envelope = await envelopeFor(from, from === ada ? ben : ada, notice);
    await ben.messagesService.chatConfigEventReceived(envelope);
  }
  expect(await rowsOf(ben, ada)).toHaveLength(3);
  // The extra second puts the bound beyond the three rows just stored.
  await erase(ben.getUniqueMessageTime() + 1000);
  expect(await rowsOf(ben, ada)).toEqual([]);
});

test("a marker lasts until all that waited has come, on whatever page, and is then forgotten", async () => {
  const { server, ada, ben } = await twoFriends();
  const sent = await say(ada, ben, "secret");
  await caughtUp(server, ben);
  // The argument is worked out while the spy still passes calls on, so it is the real time less 40
  // days. Only the erasure runs under it, which makes its marker 40 days old.
  const longAgo = vi.spyOn(Date, "now").mockReturnValue(Date.now() - 40 * DAY);
  await eraseForMe(ben, sent);
  longAgo.mockRestore();
  await ben.goOffline();

  // This text is to fill a page by itself, so that the repeat has to wait for a later one.
  const fullPage = await envelopeFor(ada, ben, { ...TEXT, sealed: "x".repeat(200_000) });
  const again = await envelopeFor(ada, ben, { ...TEXT, created: sent.created });
  for (const { message: body, conversationId, from: sender } of [fullPage, again]) {
    server.store.inbox.put(
      { account: ben.userNumber, udid: ben.device.info.uniqueId },
      { created: body.created, conversationId, sender, kind: "message text", body },
    );
  }
  // As on another day: one look a day is enough.
  ben.prefService.setSetting(`MARKERS_DROPPED_ON_${ben.userNumber}`, "");
  await ben.goOnline();
  await caughtUp(server, ben);
  // Only the long text is here, so the old marker still held when the repeat came.
  expect((await textsOf(ben, ada)).map(({ length }) => length)).toEqual([200_000]);
  // The marker may go only once everything that waited is in, hence the check for it comes last.
  await eventually(() => ben.dbService.getUserData("erasedMessages")).toEqual([]);
});

test("each key that a batch announces opens what follows it, with no server to ask", async () => {
  const { ada, ben } = await twoFriends();
  await ben.goOffline();
  const batch = [await envelopeFor(ada, ben, { ...TEXT, sealed: "first key" })];
  // Each round makes a new pair of keys, announces the public one and seals a text with the
  // private one. Ada's own keys stay as they were.
  for (const sealed of ["second key", "third key"]) {
    const { privateKey, publicKey } = await ada.cryptoService.getUserKeys();
    batch.push(
      await envelopeFor(ada, ben, { type: Type.userPrivacy, content: { publicKey } }),
      await envelopeFor({ ...ada, privateKey }, ben, { ...TEXT, sealed }),
    );
  }
  // Sealed with Ada's first key again. New keys go to the front of the list without pushing out
  // the old ones, so this one is still found.
  batch.push(await envelopeFor(ada, ben, { ...TEXT, sealed: "a straggler" }));

  await ben.messagesService.processAllMessages(batch.map(({ message }) => message));
  expect(await textsOf(ben, ada)).toEqual(["first key", "second key", "third key", "a straggler"]);
});

test("a friend's word that he couldn't read a message counts for the copy that he had by then", async () => {
  const { ada, ben } = await twoFriends();
  await ben.apiService.updateUser({ hideDS: false });
  const { created } = await say(ada, ben, "sent again");
  const report = { type: Type.messageNotDelivered, content: created };
  const isWell = async () => (await rowsOf(ada, ben))[0]?.isMessageDelivered;
  // The report is dated 60,000 ms, one minute, before the message, so it can't be about this copy.
  await sendByHand(ben, ada, { ...report, created: String(Number(created) - 60_000) });
  // Nothing should change, so there is no change to wait for. This line follows the report and
  // gives it time to do harm before the check.
  await say(ben, ada, "later");
  expect(await isWell()).toBe(true);
  await sendByHand(ben, ada, report);
  await eventually(isWell).toBe(false);
});

test("what a friend sends in the very millisecond of a call stands beside it, whichever comes first", async () => {
  const { server, ada, ben } = await twoFriends();
  const messages: HandMade[] = [
    TEXT,
    { type: Type.shareContact, sealed: { userNumber: "111111111" } },
    { type: Type.offlineLock, content: { isLocked: false } },
  ];
  // A function, so that every call gets an id of its own and isn't taken for one that is already
  // in the log.
  function call(): HandMade {
    const logData = { id: noteCall(server, ada, ben), from: ada.userNumber };
    return { type: Type.acceptedCall, sealed: { callDuration: { secs: 1 }, logData } };
  }
  // Three messages in two orders make six pairs, or twelve messages.
  const pairs = messages.flatMap((message) => [
    [message, call()],
    [call(), message],
  ]);
  for (const [index, pair] of pairs.entries()) {
    // Both of a pair get the same time, and each pair lies a second before the last: index 0 is
    // now, index 5 is five seconds ago.
    const created = String(Date.now() - 1000 * index);
    for (const message of pair) {
      const envelope = await envelopeFor(ada, ben, { ...message, created });
      await ben.messagesService.chatConfigEventReceived(envelope);
    }
  }
  const { data } = await ben.dbService.getConversationsFirstChunk(chatOf(ada, ben));
  const sent = pairs.flat().map(({ type }) => type);
  // Sorted, since only the number of each type matters: six calls and two of each other type. Had
  // one of a pair overwritten the other, a type would be short.
  expect(data.map(({ type }) => type).toSorted()).toEqual(sent.toSorted());
});
