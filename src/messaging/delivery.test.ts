/*
 * Plays out chats between simulated phones and a server, then compares the rows in each phone's
 * database, and at times the events still waiting on the server, with what should be there. A
 * typical test makes two friends, breaks one step on the way (a line, a disk, a clock, a key or
 * the account in use) and lets the phones connect again. Faults are put in by spying on a phone's
 * services or the server's store, with the real method kept aside so that the step can still run.
 * States that are still to come are polled with `eventually`. A plain read follows a step that has
 * settled things, often `caughtUp`, or it could look too early.
 */
import { setTimeout as delay, setImmediate } from "node:timers/promises";
import {
  type Chatter,
  caughtUp,
  chatOf,
  envelopeFor,
  eventually,
  openChatter,
  rowsOf,
  rowWith,
  say,
  sendByHand,
  textsOf,
  twoFriends,
  waitingOn,
} from "@testing/phones/chatting";
import { befriend, openServer } from "@testing/phones/messenger";
import { register } from "@testing/phones/registration";
import { expect, onTestFinished, test, vi } from "vitest";
import { SqlError, SqlErrorCode } from "@/device/errors";
import { ECALLSTATES, EMsgTypes, EScoketEvents } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";

/** By then the clock would have begun a new connection. */
const FIRST_RETRY_MS = 3500;

/**
 * `toMatchObject` compares only the fields named here, so a row may hold more. `lastDelivered` is
 * what tells arrival from mere sending: it stays null on a row that has left the phone but has not
 * reached the friend.
 */
const DELIVERED = { isMsgSent: true, isMessageDelivered: true, lastDelivered: expect.any(Number) };

test("two people who are online read each other, and see that it arrived", async () => {
  const { server, ada, ben } = await twoFriends();
  await say(ada, ben, "Seven o'clock?");
  await eventually(() => textsOf(ben, ada)).toEqual(["Seven o'clock?"]);
  await say(ben, ada, "Eight");

  await eventually(() => textsOf(ada, ben)).toEqual(["Seven o'clock?", "Eight"]);
  await eventually(() => rowWith(ada, ben, "Seven o'clock?")).toMatchObject(DELIVERED);
  expect(await rowWith(ada, ben, "Eight")).toMatchObject({ isMine: false, renderTime: false });
  expect(await ben.dbService.getConversations()).toMatchObject([{ chatId: chatOf(ada, ben) }]);
  await caughtUp(server, ada);
  await caughtUp(server, ben);
});

test("what was written while he was away waits unreadable, then comes in order", async () => {
  const { server, ada, ben } = await twoFriends();
  await ben.goOffline();
  for (const text of ["first secret", "second secret", "third secret"]) await say(ada, ben, text);
  // The waiting events are searched as one JSON string, so the word that the three texts share
  // would be found in whatever field it stood. This has to come before Ben connects, while there
  // is still something waiting.
  expect(JSON.stringify(waitingOn(server, ben))).not.toContain("secret");
  expect(await rowWith(ada, ben, "third secret")).toMatchObject({ lastDelivered: null });

  // With Ada gone first, what Ben's phone reports about the arrival has to wait for her on the
  // server, where it can be counted.
  await ada.goOffline();
  await ben.goOnline();
  await caughtUp(server, ben);
  expect(await textsOf(ben, ada)).toEqual(["first secret", "second secret", "third secret"]);
  // Three messages came in, but one event reports them. The check after her return shows that this
  // one is enough to mark all three rows.
  expect(waitingOn(server, ada).filter(({ kind }) => kind.includes("delivery"))).toHaveLength(1);

  await ada.goOnline();
  await eventually(() => rowsOf(ada, ben)).toMatchObject([DELIVERED, DELIVERED, DELIVERED]);
});

test("what was written while he had blocked her never shows as delivered", async () => {
  const { server, ada, ben } = await twoFriends();
  const { contacts } = server.store;
  await say(ada, ben, "before");
  contacts.block(ben.userNumber, ada.userNumber);
  // The server accepts this text though Ben won't get it, so Ada's row ends as sent and without a
  // delivery time.
  await say(ada, ben, "let fall");
  contacts.unblock(ben.userNumber, ada.userNumber);
  await ben.goOffline();
  for (const text of ["first", "second"]) await say(ada, ben, text);
  await ben.goOnline();
  await eventually(() => rowWith(ada, ben, "second")).toMatchObject(DELIVERED);
  // The rows go by position: "before", then "let fall", then the two written after the block. The
  // wait above is for the last of them, so a receipt that was taken to cover everything earlier
  // would show on the lost row as well.
  const [, lost, ...others] = await rowsOf(ada, ben);
  expect(lost).toMatchObject({ content: "let fall", isMsgSent: true, lastDelivered: null });
  const delivered = { ...DELIVERED, deliveredTime: expect.any(Number) };
  expect(others).toMatchObject([delivered, delivered]);
});

test("a text written offline survives a killed app and goes out once", async () => {
  const { server, ada, ben } = await twoFriends();
  await say(ada, ben, "hello");
  await ada.goOffline();
  await ada.sendText({ to: ben.userNumber, text: "from the tunnel" });
  // The killed app's memory is gone, so the unsent text has to come from the database. From here
  // on `restarted` is the phone to use, not `ada`.
  const restarted = await ada.restart();
  expect(await rowWith(restarted, ben, "from the tunnel")).toMatchObject({ isMsgSent: false });

  await restarted.goOnline();
  await eventually(() => rowWith(restarted, ben, "from the tunnel")).toMatchObject(DELIVERED);
  await caughtUp(server, ben);
  // The whole list is compared, so a text that went out twice would fail here as a third entry.
  expect(await textsOf(ben, ada)).toEqual(["hello", "from the tunnel"]);
});

test("a prompt answer stands below its question, though a slow line has set the two clocks apart", async () => {
  const { ada, ben } = await twoFriends();
  // Ada's clock now runs three seconds ahead. By the clocks alone, a question asked at 12:00:00
  // would be dated 12:00:03, and Ben's answer at 12:00:01 would stand above it.
  ada.globalState.timeOffsetInMiliSeconds += 3000;
  await say(ada, ben, "Eight?");
  await eventually(() => textsOf(ben, ada)).toHaveLength(1);
  await say(ben, ada, "Eight!");
  await eventually(() => textsOf(ada, ben)).toHaveLength(2);
  for (const [phone, partner] of [
    [ada, ben],
    [ben, ada],
  ] as const) {
    // Sorting by `time` tests the stamps themselves rather than the order in which the query gives
    // the rows. The sort is stable, so two equal stamps would keep the query's order.
    const rows = (await rowsOf(phone, partner)).toSorted((a, b) => Number(a.time) - Number(b.time));
    expect(rows.map(({ content }) => content)).toEqual(["Eight?", "Eight!"]);
  }
});

// The first offset is eight hours in milliseconds. The second takes off the fifty years from 1970
// to the start of 2020, so a text written in 2026 would be dated 1976.
test.each([
  ["hours ahead", 8 * 3_600_000],
  ["years behind", -Date.UTC(2020, 0)],
])("a text that was written offline by a clock %s stands before its answer", async (_, offset) => {
  const { ada, ben } = await twoFriends();
  await say(ada, ben, "hello");
  await ada.goOffline();
  // The phone knows the time of its last connection.
  await ada.goOnline();
  await ada.goOffline();
  const phone = await ada.restart();
  // The right offset is kept and put back before the phone connects. The clock is thus wrong just
  // while the text is being written, and the row is already stored with whatever time it was given
  // then.
  const right = phone.globalState.timeOffsetInMiliSeconds;
  phone.globalState.timeOffsetInMiliSeconds += offset;
  await phone.sendText({ to: ben.userNumber, text: "on the plane" });
  phone.globalState.timeOffsetInMiliSeconds = right;
  await phone.goOnline();
  await eventually(() => textsOf(ben, ada)).toEqual(["hello", "on the plane"]);
  await eventually(() => rowWith(phone, ben, "on the plane")).toMatchObject({ isMsgSent: true });
  await say(ben, ada, "landed?");
  await eventually(() => textsOf(phone, ben)).toHaveLength(3);
  await say(phone, ben, "yes");

  const rows = (await rowsOf(phone, ben)).toSorted((a, b) => Number(a.time) - Number(b.time));
  expect(rows.map(({ content }) => content)).toEqual(["hello", "on the plane", "landed?", "yes"]);
});

test("a server that dies between storing and acknowledging neither loses nor doubles", async () => {
  const { server, ada, ben } = await twoFriends();
  await say(ada, ben, "hello");
  await caughtUp(server, ben);
  await caughtUp(server, ada);
  const { inbox } = server.store;
  const { put } = inbox;
  // The real `put` runs first, so the message is in the inbox when Ada's line is cut. In the other
  // order this would test a message that the server had not stored.
  vi.spyOn(inbox, "put").mockImplementation((...item) => {
    put(...item);
    ada.line.cut();
  });

  await ada.sendText({ to: ben.userNumber, text: "exactly once" });
  await eventually(() => textsOf(ben, ada)).toContain("exactly once");
  await server.restart();
  // Ben has the text already, but Ada's phone still counts it as unsent and will offer it again
  // when it connects. The list at the end shows that the repeat was not taken for a new message.
  expect(await rowWith(ada, ben, "exactly once")).toMatchObject({ isMsgSent: false });

  await Promise.all([ada.goOnline(), ben.goOnline()]);
  await eventually(() => rowWith(ada, ben, "exactly once")).toMatchObject(DELIVERED);
  await caughtUp(server, ben);
  expect(await textsOf(ben, ada)).toEqual(["hello", "exactly once"]);
});

test("a message whose acknowledgement was lost doesn't come back after he has erased it", async () => {
  const { server, ada, ben } = await twoFriends();
  await say(ada, ben, "hello");
  await caughtUp(server, ben);
  await caughtUp(server, ada);
  const { askServer } = ada.socketService;
  // Just the next request is replaced. Ben leaves before it goes out, so the message waits for him
  // on the server. Ada leaves after the server has answered, and the error then hides that answer
  // from her phone. `askServer` was taken beforehand, so the call inside reaches the real method
  // and not the spy.
  vi.spyOn(ada.socketService, "askServer").mockImplementationOnce(async (...request) => {
    await ben.goOffline();
    await askServer(...request);
    await ada.goOffline();
    throw new ExpectedError("The line died before the answer");
  });
  // `sendText` resolves with the message even if sending fails. Whether the server has taken it is
  // told by the separate promise `sent`.
  const { message, sent } = await ada.sendText({ to: ben.userNumber, text: "read once" });
  expect(await sent).toBe(false);

  await ben.goOnline();
  await caughtUp(server, ben);
  // He erases the text before Ada connects and sends it again, so by then his list of messages no
  // longer shows that he has had it.
  await ben.dbService.deleteMessagebyCreated(message);
  await ada.goOnline();
  await eventually(() => rowWith(ada, ben, "read once")).toMatchObject(DELIVERED);
  // A later text gives the wait a definite end: once "bye" has come, an erased message that had
  // returned would stand in the list too.
  await say(ada, ben, "bye");
  await eventually(() => textsOf(ben, ada)).toEqual(["hello", "bye"]);
});

test("a live message that can't be stored is fetched again, and nothing overtakes it", async () => {
  const { server, ada, ben } = await twoFriends();
  await say(ada, ben, "hello");
  await caughtUp(server, ben);
  const storing = vi.spyOn(ben.dbService, "addMessages");
  // One attempt fails and the next reaches the real method. If the edit overtook the stored
  // message, it would find nothing to change, and Ben would be left with "Monday" instead of
  // "Friday".
  storing.mockRejectedValueOnce(new ExpectedError("The disk is full"));
  const monday = await say(ada, ben, "Monday");
  await ada.messagesService.addEditMessage(monday, "Friday");
  await say(ada, ben, "see you");

  await eventually(() => textsOf(ben, ada)).toEqual(["hello", "Friday", "see you"]);
  await caughtUp(server, ben);
});

test("a full phone keeps its line and obeys erasures, and what waits comes once there is room", async () => {
  const { server, ada, ben } = await twoFriends();
  const [secret, hello] = [await say(ada, ben, "secret"), await say(ada, ben, "hello")];
  await caughtUp(server, ben);
  const storing = vi.spyOn(ben.dbService, "addMessages");
  // Unlike a single rejection, this one lasts until `mockRestore`, so each further attempt fails
  // too, and the number of calls tells how often the phone has tried.
  storing.mockRejectedValue(new SqlError(SqlErrorCode.quota, "database or disk is full"));
  const lost = vi.fn();
  onTestFinished(ben.socketState.subscribe(lost));
  const tries = () => storing.mock.calls.length;

  const monday = await say(ada, ben, "Monday");
  // The edit is sent after the first attempt has failed, so it meets a message that is already
  // waiting for room.
  await eventually(tries).toBe(1);
  await ada.messagesService.addEditMessage(monday, "Friday");
  await sendByHand(ada, ben, { type: EMsgTypes.deleteMessages, content: [secret.created] });
  // The erased message keeps its row, with an empty text. The erasure takes effect although new
  // messages still can't be stored.
  await eventually(() => textsOf(ben, ada)).toEqual(["", "hello"]);
  // That might have made room enough.
  await eventually(tries).toBe(2);
  expect(lost).not.toHaveBeenCalled();

  storing.mockRestore();
  // Storing works again before this deletion, or the attempt that it sets off would fail as well.
  // Nothing else is sent and nobody reconnects, so the deletion itself has to lead to the new
  // attempt.
  await ben.dbService.deleteMessagebyCreated({ ...hello, user: ada.userNumber });
  await eventually(() => textsOf(ben, ada)).toEqual(["", "Friday"]);
  await caughtUp(server, ben);
});

test("what waited behind an erasure is tried once for each that makes room, and not soon again", async () => {
  const { server, ada, ben } = await twoFriends();
  const [secret, hello] = [await say(ada, ben, "secret"), await say(ada, ben, "hello")];
  await caughtUp(server, ben);
  await ben.goOffline();
  await sendByHand(ada, ben, { type: EMsgTypes.deleteMessages, content: [secret.created] });
  await say(ada, ben, "Monday");
  const storing = vi.spyOn(ben.dbService, "addMessages");
  storing.mockRejectedValue(new SqlError(SqlErrorCode.quota, "database or disk is full"));
  await ben.goOnline();
  const tries = () => storing.mock.calls.length;
  // The erasure stands before "Monday" in what was waiting, so it has been dealt with when the
  // text is first tried. It earns no second attempt of its own.
  await eventually(tries).toBe(1);
  await ben.dbService.deleteMessagebyCreated({ ...hello, user: ada.userNumber });
  await eventually(tries).toBe(2);
  // This has to be a real wait. Polling for two would succeed at once and say nothing about a
  // third attempt a few seconds later.
  await delay(FIRST_RETRY_MS);
  expect(tries()).toBe(2);
});

test("room that is made outside the app is found by looking now and then, which doesn't cut the line", async () => {
  const { server, ada, ben } = await twoFriends();
  await say(ada, ben, "hello");
  await caughtUp(server, ben);
  const storing = vi.spyOn(ben.dbService, "addMessages");
  storing.mockRejectedValue(new SqlError(SqlErrorCode.quota, "database or disk is full"));
  const lost = vi.fn();
  onTestFinished(ben.socketState.subscribe(lost));
  // The spy lets timers run as usual and only records them. It has to be in place before the text
  // is sent, or the timer that is looked for below would be missing from the record.
  const timers = vi.spyOn(globalThis, "setTimeout");
  // Runs the callback of the latest thirty-second timer by hand, which spares the test the half
  // minute. If no such timer has been set, nothing happens, and the wait for another attempt
  // fails.
  const lookAgain = () => timers.mock.calls.findLast(([, ms]) => ms === 30_000)?.[0]();
  const tries = () => storing.mock.calls.length;

  await say(ada, ben, "Monday");
  await eventually(tries).toBe(1);
  lookAgain();
  await eventually(tries).toBe(2);
  expect(lost).not.toHaveBeenCalled();

  storing.mockRestore();
  lookAgain();
  await eventually(() => textsOf(ben, ada)).toEqual(["hello", "Monday"]);
  await caughtUp(server, ben);
});

test("a later page of what waited doesn't overtake one that couldn't be stored", async () => {
  const { server, ada, ben } = await twoFriends();
  await say(ada, ben, "hello");
  await caughtUp(server, ben);
  await ben.goOffline();
  const { created } = await say(ada, ben, "Monday");
  // Too large to share a page with each other.
  for (const content of ["Tuesday", "Friday"]) {
    // Both edits name the `created` of "Monday". If their pages were handled while that message
    // was still missing, they would find no row, and the text would end as "Monday". Ending as
    // "Friday" shows that they came after it and in order.
    const sealed = { created, content, padding: "x".repeat(60_000) };
    await sendByHand(ada, ben, { type: EMsgTypes.editMessage, sealed });
  }

  const storing = vi.spyOn(ben.dbService, "addMessages");
  storing.mockRejectedValueOnce(new ExpectedError("The disk is full"));
  await ben.goOnline();
  await caughtUp(server, ben);
  expect(await textsOf(ben, ada)).toEqual(["hello", "Friday"]);
});

/**
 * Two ways to erase the chat on both sides. The first also serves as the earlier erasure in both
 * runs, so the runs differ only in the second one.
 */
const erasures = {
  "for everyone": (ada: Chatter, ben: Chatter) => ada.messagesService.deleteChatForEveryOne(ben),
  async "by the reverse PIN"(ada: Chatter, ben: Chatter) {
    const { message } = await envelopeFor(ada, ben, { type: EMsgTypes.reversePinTriggered });
    // The server is asked directly under an event of its own, with the friends concerned listed
    // beside the sealed message.
    const wipe = { friends: [ben.userNumber], message };
    await ada.socketService.askServer(EScoketEvents.REVERSE_PIN_TRIGGERED, wipe);
  },
};

test.each(Object.entries(erasures))(
  "a text after a second erasure, %s, has a chat to appear in",
  async (_, eraseAgain) => {
    const { server, ada, ben } = await twoFriends();
    await ben.goOffline();
    await say(ada, ben, "first try");
    await erasures["for everyone"](ada, ben);
    await say(ada, ben, "second try");
    await eraseAgain(ada, ben);
    await say(ada, ben, "last try");

    // On a slow disk the first erasure outlasts the server's list of chats, and the second has to wait.
    const listed = ben.goOnline();
    const { deleteSingleChat } = ben.corvelService;
    // Set in the same turn in which `goOnline` was called, so before anything that it awaits can
    // go on. Each erasure then holds until the connection is up, and for one more turn of the
    // event loop, so that what follows on the list of chats can run first.
    vi.spyOn(ben.corvelService, "deleteSingleChat").mockImplementation(async (chat) => {
      await listed;
      await setImmediate();
      return deleteSingleChat(chat);
    });
    await listed;
    await caughtUp(server, ben);
    expect(await textsOf(ben, ada)).toEqual(["last try"]);
    // The text alone would not be enough: without a row for its chat, there would be no chat to
    // show it in.
    expect(await ben.dbService.getConversationsbyId(chatOf(ada, ben))).not.toBeNull();
  },
);

test("what can't be stored stays on the server, and so does the edit behind it", async () => {
  const { server, ada, ben } = await twoFriends();
  await say(ada, ben, "hello");
  await caughtUp(server, ben);
  await ben.goOffline();
  const { created } = await say(ada, ben, "Monday");
  await sendByHand(ada, ben, {
    type: EMsgTypes.editMessage,
    sealed: { created, content: "Friday" },
  });

  ben.device.setDiskFull(true);
  // The waiting events are handed over directly while Ben is offline, so the disk is full for this
  // batch alone. The call has to resolve although nothing could be stored, and the disk is freed
  // only after it has ended.
  await ben.messagesService.processAllMessages(waitingOn(server, ben).map(({ body }) => body));
  ben.device.setDiskFull(false);
  expect(await textsOf(ben, ada)).toEqual(["hello"]);

  // Ben's queued events go out first. If a delete were among them, the batch after it would be empty.
  await ben.goOnline();
  await caughtUp(server, ben);
  expect(await textsOf(ben, ada)).toEqual(["hello", "Friday"]);
});

test("a switch of account half way neither loses a message nor gives it to the other", async () => {
  const { server, ada, ben } = await twoFriends();
  await say(ada, ben, "hello");
  await caughtUp(server, ben);
  const other = "999999998";
  const { encryptMessage } = ada.cryptoService;
  // The account changes just before the real encryption runs, so the steps after it find somebody
  // else logged in. It happens once, and sending again under the right account goes undisturbed.
  vi.spyOn(ada.cryptoService, "encryptMessage").mockImplementationOnce((request) => {
    ada.globalState.currentUser = other;
    return encryptMessage(request);
  });
  const { decryptMessage } = ben.cryptoService;
  vi.spyOn(ben.cryptoService, "decryptMessage").mockImplementationOnce((request) => {
    ben.globalState.currentUser = other;
    return decryptMessage(request);
  });
  async function switchBack(phone: Chatter) {
    await eventually(() => phone.globalState.currentUser).toBe(other);
    // Checked while the other account is still the current one: nothing of the half-done work may
    // have landed there.
    expect(await phone.dbService.getUserData("messages")).toEqual([]);
    await phone.goOffline();
    phone.globalState.currentUser = phone.userNumber;
    await phone.goOnline();
  }

  const { sent } = await ada.sendText({ to: ben.userNumber, text: "half way" });
  expect(await sent).toBe(false);
  // Ada has to come first. Ben's account changes when he decrypts her message, and that can't
  // reach him until she is back and has sent it.
  await switchBack(ada);
  await switchBack(ben);

  await eventually(() => rowWith(ada, ben, "half way")).toMatchObject(DELIVERED);
  await caughtUp(server, ben);
  expect(await textsOf(ben, ada)).toEqual(["hello", "half way"]);
});

test("what a friend's phone can read only at its next connection counts as delivered then", async () => {
  const { server, ada, ben } = await twoFriends();
  await say(ada, ben, "hello");
  await caughtUp(server, ben);
  // Null stands for a message that couldn't be opened, and it is given for each attempt until
  // `mockRestore`. The server must hand the message out again after that, or the new connection
  // would bring nothing to read.
  const opening = vi.spyOn(ben.cryptoService, "decryptMessage").mockResolvedValue(null);
  await say(ada, ben, "Friday");
  const failed = { isMessageDelivered: false, isMediaDeliveryFailed: true };
  await eventually(() => rowWith(ada, ben, "Friday")).toMatchObject(failed);
  opening.mockRestore();
  await ben.goOffline();
  await ben.goOnline();
  await eventually(() => textsOf(ben, ada)).toEqual(["hello", "Friday"]);
  // The row was marked as failed before, so the later receipt has to clear that mark as well as
  // set the delivery.
  const isWell = { ...DELIVERED, isMediaDeliveryFailed: false };
  await eventually(() => rowWith(ada, ben, "Friday")).toMatchObject(isWell);
});

test("each of two devices gets everything, the account's own messages included", async () => {
  const { server, ada, ben } = await twoFriends();
  const tablet = await ada.openSecondDevice();
  const question = await say(ada, ben, "Coming?");
  // The tablet gets this text from the server, yet has to show it as the account's own and as
  // sent, just as the phone that wrote it does.
  await eventually(() => rowsOf(tablet, ben)).toMatchObject([
    { content: "Coming?", user: ada.userNumber, isMine: true, isMsgSent: true, renderTime: true },
  ]);

  await tablet.goOffline();
  await eventually(() => textsOf(ben, ada)).toEqual(["Coming?"]);
  await say(ben, ada, "On my way");
  await eventually(() => textsOf(ada, ben)).toEqual(["Coming?", "On my way"]);
  // Sent while the tablet is away, though it already holds the question. On its return it has to
  // take in the answer that it missed and also remove the question, while Ben keeps both.
  await sendByHand(ada, ben, { type: EMsgTypes.deleteMessageForMe, content: [question.created] });
  await caughtUp(server, ada);
  await tablet.goOnline();
  await caughtUp(server, tablet);
  await caughtUp(server, ben);

  expect(await textsOf(tablet, ben)).toEqual(["On my way"]);
  expect(await textsOf(ben, ada)).toEqual(["Coming?", "On my way"]);
});

test("after the sender has changed her key, older and newer messages are both read", async () => {
  const { server, ada, ben } = await twoFriends();
  await ben.goOffline();
  await say(ada, ben, "under the old key");
  // The key changes while Ben is away, so on his return he gets both texts together and has to
  // open the first with a key that is no longer the current one.
  await ada.messageGroupSrv.initKeyChangeProcessV2();
  await say(ada, ben, "under the new key");

  await ben.goOnline();
  await eventually(() => textsOf(ben, ada)).toEqual(["under the old key", "under the new key"]);
  await say(ben, ada, "got both");
  await eventually(() => textsOf(ada, ben)).toContain("got both");
  await caughtUp(server, ben);
});

test.each([EMsgTypes.text, EMsgTypes.groupLink])(
  "a %s that no key opens shows as not delivered",
  async (type) => {
    const { server, ada, ben } = await twoFriends();
    await ben.goOffline();
    const { message, sent } = await ada.sendText({
      to: ben.userNumber,
      text: "lost in the post",
      type,
    });
    await sent;
    // Encrypted with a key made up here, which Ben's phone doesn't have. Sent under the `created`
    // of the real message, it makes his report of the failure point to the row that Ada already
    // has.
    const garbled = await ada.cryptoService.encryptMessage({
      message: "?",
      secretKey: "ab".repeat(32),
    });
    await sendByHand(ada, ben, { type, created: message.created, content: garbled });

    await ben.goOnline();
    await eventually(() => rowWith(ada, ben, "lost in the post")).toMatchObject({
      isMessageDelivered: false,
    });
    // The unreadable message must not hold up the next one, nor leave an entry of its own in Ben's
    // chat.
    await say(ada, ben, "second try");
    await eventually(() => textsOf(ben, ada)).toEqual(["second try"]);
    await caughtUp(server, ben);
  },
);

test("a stranger's message is a request, and is counted as one", async () => {
  const { server, ben } = await twoFriends();
  const cleo = await openChatter(server, "Cleo");
  server.store.accounts.update(ben.userNumber, { allowMessages: ECALLSTATES.ALLOW_CONTACT_REQ });
  await say(cleo, ben, "We met on Tuesday");

  await eventually(() => textsOf(ben, cleo)).toEqual(["We met on Tuesday"]);
  // Cleo sees the same delivery as a friend would, although her text is counted among the requests
  // and not among Ben's chats.
  await eventually(() => rowWith(cleo, ben, "We met on Tuesday")).toMatchObject(DELIVERED);
  await eventually(() => ben.dbService.getSpamConversationsCount()).toBe(1);
  expect(await ben.dbService.getTotalConversationsCount()).toBe(0);
  await caughtUp(server, ben);
});

test("two who take requests alone, and begin at once, have both accepted", async () => {
  const server = await openServer();
  const [ada, ben] = [await openChatter(server, "Ada"), await openChatter(server, "Ben")];
  for (const { userNumber } of [ada, ben]) {
    server.store.accounts.update(userNumber, { allowMessages: ECALLSTATES.ALLOW_CONTACT_REQ });
  }
  const { askServer } = ben.socketService;
  let adasText: Promise<unknown> | undefined;
  // Ben has begun the chat too, and the server didn't know it when he asked.
  vi.spyOn(ben.socketService, "askServer").mockImplementation(async (name, data) => {
    // The order matters: the server answers first, then Ada's text goes out, and only then does
    // Ben's phone get the answer, which is out of date by now. `??=` keeps it to one text even if
    // he asks again.
    const answer = await askServer(name, data);
    if (name === EScoketEvents.checkConversationExists) {
      adasText ??= say(ada, ben, "Is this Ben?");
      await adasText;
    }
    return answer;
  });
  await say(ben, ada, "Is this Ada?");
  const standing = async (phone: Chatter) => {
    const { isSpam, isInFriendsSpam } =
      (await phone.dbService.getConversationsbyId(chatOf(ada, ben))) ?? {};
    // Without a chat both fields are undefined, which doesn't equal false, so the polling goes on
    // until the chat exists and both marks are cleared.
    return { isSpam, isInFriendsSpam };
  };
  for (const phone of [ada, ben]) {
    await eventually(() => standing(phone)).toEqual({ isSpam: false, isInFriendsSpam: false });
  }
});

test("an account that was left amid its batch holds up nothing that the next one is sent or has to send", async () => {
  const { server, ada, ben } = await twoFriends();
  const eve = await openChatter(server, "Eve");
  const { message } = await envelopeFor(eve, ada, { type: "text", sealed: "Hello" });
  const { getUserReferral } = ada.apiService;
  let answer = () => {};
  const held = new Promise<void>((resolve) => {
    answer = resolve;
  });
  // The first lookup hangs until `answer` is called, which keeps the batch of the account that is
  // about to be left stuck halfway.
  vi.spyOn(ada.apiService, "getUserReferral").mockImplementationOnce((number) =>
    held.then(() => getUserReferral(number)),
  );
  const left = ada.messagesService.processAllMessages([message]);
  // Waits until the batch has reached that lookup. If the socket closed earlier, the batch might
  // not have been under way at all.
  await eventually(() => vi.mocked(ada.apiService.getUserReferral).mock.calls).toHaveLength(1);
  ada.transport.closeSocket();
  // The new registration is written onto the same object, so `cat` and `ada` are one phone from
  // here on, now with Cat's account.
  const cat = Object.assign(ada, await register(ada, { userName: "Cat" }));
  for (const friend of [ben, eve]) await befriend(cat, friend);
  await cat.goOffline();
  await cat.sendText({ to: eve.userNumber, text: "Hi" });
  await say(ben, cat, "Where are you?");
  await cat.goOnline();
  // Cat's message has to arrive while the old batch is still stuck. The batch is let go only
  // afterwards, and then her own unsent text has to reach Eve.
  await eventually(() => textsOf(cat, ben)).toEqual(["Where are you?"]);
  answer();
  await left;
  await eventually(() => textsOf(eve, cat)).toEqual(["Hi"]);
});
