/*
 * Lets simulated phones exchange messages and notices through one test server, then checks what
 * each notice leaves in the phones' databases. Where a test needs exact fields or a repeated
 * delivery, it builds the notice itself and sends it or hands it straight to the receiver.
 * Delivery is asynchronous, so a test waits before it reads: `eventually` polls for a value that
 * must appear, and `caughtUp` comes before checks that something is absent or unchanged, where
 * polling would pass too early.
 */
import {
  type Chatter,
  caughtUp,
  chatOf,
  envelopeFor,
  eventually,
  rowWith,
  say,
  sendByHand,
  textsOf,
  twoFriends,
} from "@testing/phones/chatting";
import { expect, test, vi } from "vitest";
import { ESocketChatConfigEvents as Kind, EMsgTypes as Type } from "@/wire/enums";

test("a friend who hides his delivery status leaves no mark", async () => {
  const { server, ada, ben } = await twoFriends();
  // The flag reads against its name: `false` is the value under which his deliveries leave no
  // mark.
  server.store.accounts.update(ben.userNumber, { hideDS: false });
  // The change was made on the server alone, so ada has to fetch his profile to learn of it.
  await ada.messagesService.getFriendFromServer(ben.userNumber);
  await say(ada, ben, "there?");
  // Ben goes first, since a delivery notice could only start from him. In the other order ada
  // might be checked before it had reached her.
  await caughtUp(server, ben);
  await caughtUp(server, ada);
  expect(await rowWith(ada, ben, "there?")).toMatchObject({ lastDelivered: null });
});

test("nor does his new phone mark what he was sent before it", async () => {
  const { server, ada, ben } = await twoFriends();
  const { accounts } = server.store;
  const lookAgain = () => ada.messagesService.getFriendFromServer(ben.userNumber);
  await say(ada, ben, "seen to arrive");
  // A mark does appear before he hides his status, so the null at the end can't come from marks
  // that never worked.
  await eventually(() => rowWith(ada, ben, "seen to arrive")).toMatchObject({
    lastDelivered: expect.any(Number),
  });
  accounts.update(ben.userNumber, { hideDS: false });
  await lookAgain();
  await say(ada, ben, "there?");
  // Another valid key under his number makes him look like a friend with a new phone. Ada's own
  // key serves, as it only has to differ from his.
  accounts.setPublicKey(ben.userNumber, accounts.get(ada.userNumber).publicKey);
  // What follows from the first answer is stored by the second.
  await lookAgain();
  await lookAgain();
  expect(await rowWith(ada, ben, "there?")).toMatchObject({ lastDelivered: null });
});

test("a disappearing message counts down from when he saw it, not from when she hears", async () => {
  const { server, ada, ben } = await twoFriends();
  await ada.sendText({ to: ben.userNumber, text: "brief", disappearsAfter: 3600 });
  // His row has no start time yet: arriving alone doesn't begin the countdown.
  await eventually(() => rowWith(ben, ada, "brief")).toMatchObject({ bubbleMessageAddedTime: "" });
  const content = (await rowWith(ben, ada, "brief"))?.created;
  await ada.goOffline();
  // A minute back, so the time he saw it can't be mistaken for the time at which ada hears of it.
  const seenAt = String(Date.now() - 60_000);
  // The notice names the message in `content` and carries the time of seeing as its own `created`.
  await sendByHand(ben, ada, { type: Type.bubbleMessageSeen, content, created: seenAt });

  await ada.goOnline();
  await caughtUp(server, ada);
  expect(await rowWith(ada, ben, "brief")).toMatchObject({ bubbleMessageAddedTime: seenAt });
});

test("a reaction is the chat's preview until it is taken back", async () => {
  const { ada, ben } = await twoFriends();
  const { created } = await say(ada, ben, "guess what");
  const preview = () => ada.dbService.getLastMessageForChatInPreferences(chatOf(ada, ben));
  const react = (fields: object) =>
    sendByHand(ben, ada, {
      type: Type.reaction,
      content: { created, isChatNotification: true, ...fields },
    });

  await react({ emoji: "heart" });
  // The preview is the reaction's own row, with the emoji as its content.
  await eventually(preview).toMatchObject({ type: Type.reaction, content: "heart" });
  await react({ type: "remove" });
  // With the reaction gone, the preview falls back to the message it was about, which also loses
  // its entry in `reactions`.
  await eventually(preview).toMatchObject({ type: Type.text, created });
  expect((await rowWith(ada, ben, "guess what"))?.reactions).toEqual({});
});

// Each case gives a name, a way to erase and the types of the rows left afterwards. Erasing for me
// leaves no row, while erasing for everyone keeps the text's row in the chat.
test.each<[string, (ada: Chatter, chatId: string, ids: string[]) => Promise<unknown>, string[]]>([
  ["for me", ({ dbService }, ...which) => dbService.getAnddeleteMessagesByArrayIds(...which), []],
  [
    "for everyone",
    ({ dbService }, ...which) => dbService.getAnddeleteMessagesByArrayIdsForEveryOne(...which),
    [Type.text],
  ],
])("of a message that is erased %s, no reaction stays", async (_, erase, left) => {
  const { server, ada, ben } = await twoFriends();
  const chatId = chatOf(ada, ben);
  const { created } = await say(ada, ben, "guess what");
  const react = (fields: object) => {
    const content = { created, isChatNotification: true, ...fields };
    return sendByHand(ben, ada, { type: Type.reaction, content });
  };
  const typesHere = async () =>
    (await ada.dbService.getMessagebyChatId(chatId)).map(({ type }) => type);

  await react({ emoji: "heart" });
  await react({ emoji: "sad" });
  await caughtUp(server, ada);
  // Two emojis from the same friend make one reaction row, because the second replaces the first.
  expect(await typesHere()).toEqual([Type.text, Type.reaction]);
  await react({ type: "remove" });
  await caughtUp(server, ada);
  expect(await typesHere()).toEqual([Type.text]);
  // Taking a reaction back also takes back the news it made.
  expect(await ada.dbService.hasNews(chatId)).toBe(false);

  await react({ emoji: "heart" });
  await caughtUp(server, ada);
  expect(await ada.dbService.hasNews(chatId)).toBe(true);
  await erase(ada, chatId, [created]);
  // Comes after the erasing, so it must not bring a row back or attach itself to the one that
  // stays.
  await react({ emoji: "like" });
  await caughtUp(server, ada);
  expect(await typesHere()).toEqual(left);
  expect(await ada.dbService.getReactionsByMessageId({ conversationId: chatId, created })).toEqual(
    [],
  );
  // Searches the rows as text, so an emoji left behind in whatever field would be found.
  expect(JSON.stringify(await ada.dbService.getMessagebyChatId(chatId))).not.toContain("heart");
});

test("a reaction stays when it comes again after a kill", async () => {
  const { ada, ben } = await twoFriends();
  const { created } = await say(ada, ben, "guess what");
  const content = { created, isChatNotification: true, emoji: "heart" };
  const reaction = await envelopeFor(ben, ada, { type: Type.reaction, content });
  // Handed straight to the receiving method, so the very same envelope can come a second time
  // below.
  await ada.messagesService.chatConfigEventReceived(reaction);
  // The app was killed before it had noted that it knows the reaction.
  await ada.dbService.ExecuteQuery("WRITE", "DELETE FROM erasedMessages WHERE messageId = ?", [
    reaction.message.created,
  ]);
  await ada.messagesService.chatConfigEventReceived(reaction);
  expect(await ada.dbService.hasNews(chatOf(ada, ben))).toBe(true);
});

test("a reaction that comes after its message was erased is no news", async () => {
  const { server, ada, ben } = await twoFriends();
  const { created } = await say(ada, ben, "never mind");
  const chatId = chatOf(ada, ben);
  await ada.dbService.getAnddeleteMessagesByArrayIdsForEveryOne(chatId, [created]);
  const content = { created, emoji: "heart", isChatNotification: true };
  await sendByHand(ben, ada, { type: Type.reaction, content });
  await caughtUp(server, ada);
  // An array here must also match in length, so the erased message's row is the only one and no
  // reaction row stands beside it.
  expect(await ada.dbService.getMessagebyChatId(chatId)).toMatchObject([
    { created, reactions: {} },
  ]);
});

test("what is read on one device is read on the other", async () => {
  const { server, ada, ben } = await twoFriends();
  const tablet = await ben.openSecondDevice();
  await say(ada, ben, "one");
  await caughtUp(server, tablet);
  expect(await tablet.dbService.getTotalConversationsCount()).toBe(1);

  // With the chat in front, ben reads "two" as it arrives, and the tablet has to hear of that.
  ben.chatInFront.set(chatOf(ada, ben));
  await say(ada, ben, "two");
  await eventually(() => rowWith(tablet, ada, "two")).toMatchObject({ renderTime: true });
  // "one" arrived before the chat was in front, yet it counts as read along with the later
  // message.
  expect(await tablet.dbService.getTotalConversationsCount()).toBe(0);

  await tablet.goOffline();
  const { created } = await say(ada, ben, "three");
  await eventually(() => rowWith(ben, ada, "three")).toBeTruthy();
  // As a large file does that was sent before.
  const times = { created: String(Number(created) - 1), time: String(Date.now()) };
  // Created 1 ms before "three" but sent after it, so the order of creation and the order of
  // arrival differ.
  const late = { type: Type.text, sealed: "two and a half", ...times };
  await sendByHand(ada, ben, late);
  await eventually(() => rowWith(ben, ada, "two and a half")).toBeTruthy();
  // What ben has read must be on the server before he leaves the chat, as the tablet learns of it
  // only from there.
  await caughtUp(server, ben);
  ben.chatInFront.set("");
  await say(ada, ben, "four");
  const call = { id: "1", from: ada.userNumber, status: "missed" };
  await sendByHand(ada, ben, { type: Type.missedCall, sealed: call });
  await tablet.goOnline();
  for (const text of ["three", "two and a half"]) {
    await eventually(() => rowWith(tablet, ada, text)).toMatchObject({ renderTime: true });
  }
  // "four" came when the chat was no longer in front, so the marks for the earlier two must not
  // reach it.
  expect(await rowWith(tablet, ada, "four")).toMatchObject({ renderTime: false });
});

test("a blocked account is signed out quietly, keeps its chats and is told why", async () => {
  const { ada, ben } = await twoFriends();
  await say(ada, ben, "still here");
  // Stands in for the real sign-out, so the test can count the calls and still read ben's chats
  // afterwards.
  const signoutProcess = vi.fn(async () => {});
  Object.assign(ben.controlPorts, { signoutProcess });
  const requests: unknown[] = [];
  ben.subscribeTo(ben.EListners.navigationListner, (request) => requests.push(request));
  const notify = async (isBlocked: unknown) => {
    const notice = { type: Type.adminAction, content: { isBlocked } };
    const envelope = await envelopeFor(ada, ben, notice, { type: Kind.ADMIN_ACTION });
    await ben.messagesService.chatConfigEventReceived(envelope);
  };

  // The text "true" must not sign anyone out. Only the boolean does.
  await notify("true");
  expect(signoutProcess).not.toHaveBeenCalled();
  await notify(true);
  expect(signoutProcess.mock.calls).toEqual([[{ isSilent: true }]]);
  // The reset request carries his number, from which the next screen can tell whose account it
  // was.
  expect(requests).toMatchObject([{ type: "reset", params: { userNumber: ben.userNumber } }]);
  expect(await textsOf(ben, ada)).toEqual(["still here"]);
});
