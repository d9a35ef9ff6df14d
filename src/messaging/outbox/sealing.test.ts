/*
 * Lets two phones, Ada's and Ben's, talk through one test server while their keys change, and
 * checks that what was written around the change is read, shown as failed or sent again. The tests
 * start from `talking`, which leaves one delivered text and nothing under way. Most then hold an
 * answer, hold Ada's line or take a phone offline, change a key, and let go. That fixes the order
 * of events, so a hold has to be in place before the step that it is to catch.
 */
import { holdAnswer } from "@testing/phones/answers";
import {
  allTold,
  type Chatter,
  caughtUp,
  eventually,
  rowWith,
  say,
  sendByHand,
  textsOf,
  waitingOn,
} from "@testing/phones/chatting";
import { befriend } from "@testing/phones/messenger";
import { adaSignedIn, openAccountPhone, openOtherPhone, signInOn } from "@testing/phones/signIn";
import { expect, test, vi } from "vitest";

/**
 * The request whose answer is held to keep Ada between asking for Ben's new key and having it.
 */
const LOOK_UP = "GET UserFriend/getuserreferral";

/** Two friends who have talked. `moveBen` gives Ben a new phone, and with it another key. */
async function talking() {
  const { server, ada } = await adaSignedIn();
  const ben = await openAccountPhone(server, "Ben");
  await befriend(ada, ben);
  await say(ada, ben, "hello");
  await eventually(() => textsOf(ben, ada)).toEqual(["hello"]);
  // What "hello" set off has to be over, or it would mix with the questions and answers that the
  // tests hold and count.
  for (const phone of [ada, ben]) await caughtUp(server, phone);
  // Opened but not signed in yet: Ben's key stays the same until `moveBen` is called.
  const newPhone = await openOtherPhone(server);
  async function moveBen() {
    expect(await signInOn(newPhone, ben)).toEqual({ kind: "signedIn" });
    return Object.assign(newPhone, { userNumber: ben.userNumber });
  }
  return { server, ada, ben, moveBen };
}

/**
 * The flag alone proves nothing, since a row that still waits to be sent carries it too. The time
 * has to be there as well. Without a row the result is undefined, which fails a check for true.
 */
const isDelivered = async (from: Chatter, to: Chatter, text: string) => {
  const { isMessageDelivered, deliveredTime } = (await rowWith(from, to, text)) ?? {};
  return isMessageDelivered && Boolean(deliveredTime);
};

test.each(["letThrough", "lose"] as const)(
  "who writes while a friend's new key is being asked for seals for that: %s",
  async (end) => {
    const { ada, ben, moveBen } = await talking();
    const answer = holdAnswer(ada, LOOK_UP);
    const newPhone = await moveBen();
    // The server has answered, but Ada doesn't have the answer, so both texts are written in the
    // middle of the look-up.
    await answer.isGiven;
    const texts = ["one", "two"];
    const stored = [];
    // This waits for the storing alone. `sent` is looked at after the look-up has ended, one time
    // with its answer and one time without.
    for (const text of texts) stored.push(await ada.sendText({ to: ben.userNumber, text }));
    answer[end]();
    for (const { sent } of stored) expect(await sent).toBe(true);
    await eventually(() => textsOf(newPhone, ada)).toEqual(texts);
    for (const text of texts) await eventually(() => isDelivered(ada, ben, text)).toBe(true);
  },
);

test("what has left before anybody says that the friend has a new key is sealed anew by itself", async () => {
  const { ada, ben, moveBen } = await talking();
  // Ada must not hear of the new key before she has written, so what comes down to her is held
  // before Ben moves.
  const letNewsIn = ada.line.hold("down");
  const newPhone = await moveBen();
  const asking = vi.spyOn(ada.socketService, "askServer");
  const { sent } = await ada.sendText({ to: ben.userNumber, text: "crossing" });
  // One question means that the text has left, sealed for the former key. Once the line is free,
  // the refusal reaches `sealAndSend` as a `KeyChangedError`, and the row is sealed again with
  // what `getChangedFriend` has brought.
  await eventually(() => asking.mock.calls.length).toBe(1);
  letNewsIn();
  expect(await sent).toBe(true);
  await eventually(() => textsOf(newPhone, ada)).toEqual(["crossing"]);
  await eventually(() => isDelivered(ada, ben, "crossing")).toBe(true);
});

test("a message is sealed anew as often as the friend's key changes while it is on its way", async () => {
  const { server, ada, ben, moveBen } = await talking();
  const thirdPhone = await openOtherPhone(server);
  const letFirstNewsIn = ada.line.hold("down");
  await moveBen();
  // Taken before the spy is put on, so the replacement below can still ask the real server.
  const { askServer } = ada.socketService;
  const asking = vi.spyOn(ada.socketService, "askServer");
  const { sent } = await ada.sendText({ to: ben.userNumber, text: "crossing" });
  await eventually(() => asking.mock.calls.length).toBe(1);
  // Set after the first question has gone, so it catches the second sealing. Ben's third phone
  // signs in before that question goes out, which makes this key outdated too: the text is sealed
  // for the first phone, then the second, and arrives with the third.
  asking.mockImplementationOnce(async (...question) => {
    const letNewsIn = ada.line.hold("down");
    expect(await signInOn(thirdPhone, ben)).toEqual({ kind: "signedIn" });
    // Asked while the line is still held, so the news of the third key can't get to Ada ahead of
    // her question.
    const answer = askServer(...question);
    letNewsIn();
    return answer;
  });
  letFirstNewsIn();
  expect(await sent).toBe(true);
  Object.assign(thirdPhone, { userNumber: ben.userNumber });
  await eventually(() => textsOf(thirdPhone, ada)).toEqual(["crossing"]);
});

test("a friend reads what was written without a line, or as it came back, though his key has changed", async () => {
  const { server, ada, ben, moveBen } = await talking();
  await ada.goOffline();
  await ada.sendText({ to: ben.userNumber, text: "in the tunnel" });
  const newPhone = await moveBen();
  // The news of Ben's move has to wait at the server before Ada returns. Coming online, she then
  // has both to deal with: the unsent text and the changed key.
  await eventually(() => waitingOn(server, ada).length).toBeGreaterThan(0);
  await ada.goOnline();
  await ada.sendText({ to: ben.userNumber, text: "out again" });
  await eventually(() => textsOf(newPhone, ada)).toEqual(["in the tunnel", "out again"]);
  for (const text of ["in the tunnel", "out again"]) {
    await eventually(() => isDelivered(ada, ben, text)).toBe(true);
  }
});

test("what a friend's new phone can't read shows so, and arrives once when it is sent again", async () => {
  const { server, ada, ben, moveBen } = await talking();
  await ben.goOffline();
  await say(ada, ben, "on its way");
  const newPhone = await moveBen();
  // A text is marked by the media flag as well. "hello", which had arrived before the move, must
  // keep its delivery.
  const failed = { isMessageDelivered: false, isMediaDeliveryFailed: true, deliveredTime: null };
  await eventually(() => rowWith(ada, ben, "on its way")).toMatchObject(failed);
  expect(await isDelivered(ada, ben, "hello")).toBe(true);

  const row = await rowWith(ada, ben, "on its way");
  if (row) await ada.messageGroupSrv.emitResendMessage(row);
  await eventually(() => textsOf(newPhone, ada)).toEqual(["on its way"]);
  await eventually(() => isDelivered(ada, ben, "on its way")).toBe(true);
  // A new connection is a chance for the text to come twice. The list at the end would show it.
  await newPhone.goOffline();
  await newPhone.goOnline();
  await say(newPhone, ada, "got it");
  await eventually(() => textsOf(ada, ben)).toContain("got it");

  // A copy from before comes late, and so does the word that it couldn't be read.
  const { created } = row ?? {};
  // With the same `created` this is a copy of the message that has arrived, not a second one. The
  // late report after it must not take back the delivery.
  await sendByHand(ada, newPhone, { type: "text", sealed: "on its way", created });
  await sendByHand(newPhone, ada, { type: "messageNotDelivered", content: created });
  // Nothing is to change here, so a polling check would pass too early. Both phones have to be
  // through with everything first.
  for (const phone of [ada, newPhone]) await caughtUp(server, phone);
  expect(await isDelivered(ada, ben, "on its way")).toBe(true);
  expect(await textsOf(newPhone, ada)).toEqual(["on its way", "got it"]);
});

test("who hides what reaches him answers nothing that a friend has made unreadable, and what his new key has", async () => {
  const { server, ada, ben, moveBen } = await talking();
  // False is the hiding state, as `!isHiding` in the edit test below shows.
  server.store.accounts.update(ben.userNumber, { hideDS: false });
  await ben.goOffline();
  const { created } = await say(ada, ben, "on its way");
  const newPhone = await moveBen();
  // Hiding doesn't silence this report: Ada has to learn that her text can't be read under the new
  // key.
  await eventually(() => rowWith(ada, ben, "on its way")).toMatchObject({
    isMediaDeliveryFailed: true,
  });
  await caughtUp(server, newPhone);
  await newPhone.goOffline();

  for (const type of ["text", "image", "editMessage", "missedCall"]) {
    await sendByHand(ada, newPhone, { type, content: "unreadable", sealedFor: "a former key" });
  }
  await caughtUp(server, ada);
  // With Ada offline, whatever the new phone answers stays at the server, where it can be counted.
  await ada.goOffline();
  await newPhone.goOnline();
  await caughtUp(server, newPhone);
  await sendByHand(newPhone, ada, { type: "delivery", content: created });
  await allTold(newPhone);
  // A while after the sign-in the new phone tells all friends of its key, whatever they have sent.
  const answers = waitingOn(server, ada).filter(({ kind }) => kind !== "message userPrivacy");
  expect(answers).toEqual([]);
});

test("but he says so if its author has another key since, who can send it again", async () => {
  const { server, ada, ben } = await talking();
  server.store.accounts.update(ben.userNumber, { hideDS: false });
  await ben.goOffline();
  await sendByHand(ada, ben, { type: "text", content: "sealed with a key that is gone" });
  // Ada changes her key after the message has left and while Ben is offline. That is the one
  // difference from the test above, where the sender keeps her key and gets no answer.
  await ada.messageGroupSrv.initKeyChangeProcessV2();
  await caughtUp(server, ada);
  await ada.goOffline();
  await ben.goOnline();
  await eventually(() => JSON.stringify(waitingOn(server, ada))).toContain("messageNotDelivered");
});

test.each([
  { who: "Ada", isChanging: ["ada"] },
  { who: "Ben", isChanging: ["ben"] },
  { who: "each of them", isChanging: ["ben", "ada"] },
] as const)(
  "what was on its way as $who changed the key on the same phone is read all the same",
  async ({ isChanging }) => {
    const scene = await talking();
    const { ada, ben } = scene;
    // One after the other, in the order listed: in the last case Ben's key changes before Ada's.
    for (const name of isChanging) await scene[name].messageGroupSrv.initKeyChangeProcessV2();
    // Ben knows Ada's present key by now, and must still open a text that was sealed with the
    // earlier ones.
    await ben.getChangedFriend(ada.userNumber);
    // By hand, both keys are those of the registration.
    await sendByHand(ada, ben, { type: "text", sealed: "late" });
    await eventually(() => textsOf(ben, ada)).toEqual(["hello", "late"]);
  },
);

test("a phone that hasn't heard yet that its new key counts reads what is sealed for that", async () => {
  const { ada, ben } = await talking();
  // The server has the new key, while Ben's phone is still waiting to hear so. Ada can already
  // fetch that key and seal for it.
  const answer = holdAnswer(ben, "PUT users");
  // Not awaited here, since its answer is being held. The last line waits for it.
  const changing = ben.messageGroupSrv.initKeyChangeProcessV2();
  await answer.isGiven;
  await ada.getChangedFriend(ben.userNumber);
  await say(ada, ben, "early");
  await eventually(() => textsOf(ben, ada)).toEqual(["hello", "early"]);
  answer.letThrough();
  await changing;
});

test.each([
  { moment: "while his new key is being asked for", isOffline: false },
  { moment: "before his phone hears of his new key", isOffline: true },
  { moment: "so, though he hides what reaches him", isOffline: true, isHiding: true },
])("a friend reads an edit that was made $moment", async ({ isOffline, isHiding = false }) => {
  const { server, ada, ben, moveBen } = await talking();
  server.store.accounts.update(ben.userNumber, { hideDS: !isHiding });
  await moveBen();
  // Ada has to have let go of the first key, so that the sign-in below brings a further change and
  // a fresh look-up.
  await eventually(() => ada.dbService.getFriendByNumber(ben.userNumber)).not.toHaveProperty(
    "publicKey",
    ben.publicKey,
  );
  await caughtUp(server, ada);
  const row = await rowWith(ada, ben, "hello");
  if (!row) throw new Error("The text is gone");
  if (isOffline) {
    await ada.goOffline();
    await ada.messagesService.addEditMessage(row, "goodbye");
  }

  // The old phone has the message, and gets a third key.
  const answer = holdAnswer(ada, LOOK_UP);
  expect(await signInOn(ben, ben)).toEqual({ kind: "signedIn" });
  if (isOffline) await ada.goOnline();
  await answer.isGiven;
  // Offline, the edit was stored before the sign-in and goes out on reconnecting, so `editing` is
  // just true. Otherwise it is made here, with the look-up still open.
  const editing = isOffline || ada.messagesService.addEditMessage(row, "goodbye");
  answer.letThrough();
  await editing;
  await eventually(() => textsOf(ben, ada)).toEqual(["goodbye"]);
});
