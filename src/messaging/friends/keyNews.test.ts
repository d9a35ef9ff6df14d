/*
 * Runs several phones against one test server and checks what a change of key does to a chat. Ada
 * and Ben become friends, one of them signs in on another phone, and the rows that the devices
 * have stored are then compared. Two things matter: a change leaves one keyChanged notice in the
 * chat, and texts sent under an earlier key still arrive. Messages travel in the background, so
 * such results are awaited with eventually.
 */
import {
  type Chatter,
  chatOf,
  eventually,
  rowsOf,
  rowWith,
  say,
  textsOf,
} from "@testing/phones/chatting";
import { befriend, noteDevices } from "@testing/phones/messenger";
import { adaSignedIn, openAccountPhone, openOtherPhone, signInOn } from "@testing/phones/signIn";
import { expect, test } from "vitest";
import { EMsgTypes } from "@/wire/enums";

test("who signs in on a new phone has another key, of which each chat with him tells once", async () => {
  const { server, ada } = await adaSignedIn();
  const ben = await openAccountPhone(server, "Ben");
  await befriend(ada, ben);
  const laptop = await ada.openSecondDevice();
  await noteDevices(ada, laptop);
  const noticesOn = async (phone: Chatter) =>
    (await rowsOf(phone, ben)).filter(({ type }) => type === EMsgTypes.keyChanged).length;
  await say(ada, ben, "hello");
  await say(ben, ada, "hi");
  await eventually(() => textsOf(laptop, ben)).toEqual(["hello", "hi"]);
  // The starting point: neither becoming friends nor the first texts in both directions leave a
  // notice, so whatever is counted later comes from the new phone.
  expect([await noticesOn(ada), await noticesOn(laptop)]).toEqual([0, 0]);

  const newPhone = Object.assign(await openOtherPhone(server), { userNumber: ben.userNumber });
  expect(await signInOn(newPhone, ben)).toEqual({ kind: "signedIn" });
  await eventually(() => noticesOn(ada)).toBe(1);
  await eventually(() => noticesOn(laptop)).toBe(1);
  await say(newPhone, ada, "it's me");
  await eventually(() => textsOf(ada, ben)).toContain("it's me");

  // Asking for Ben again, before and after a restart, brings the same key as before. The count
  // must stay at 1, so a notice has to depend on a changed key and not on a fetch.
  await ada.getChangedFriend(ben.userNumber);
  const restarted = await ada.restart();
  await restarted.getChangedFriend(ben.userNumber);
  await say(newPhone, ada, "still me");
  await eventually(() => textsOf(restarted, ben)).toContain("still me");
  expect([await noticesOn(restarted), await noticesOn(laptop)]).toEqual([1, 1]);

  // Ben comes back to his old phone while Ada's is off.
  await restarted.goOffline();
  expect(await signInOn(ben, ben)).toEqual({ kind: "signedIn" });
  await restarted.goOnline();
  await eventually(() => noticesOn(restarted)).toBe(2);
  expect(await noticesOn(newPhone)).toBe(0);
});

test("what a friend wrote before he changed phones comes to a phone that was away, also after a restart", async () => {
  const { server, ada } = await adaSignedIn();
  const ben = await openAccountPhone(server, "Ben");
  await befriend(ada, ben);
  await say(ada, ben, "hello");
  // With the socket closed, "before" has to wait, and Ben changes phones before Ada has received
  // it.
  ada.transport.closeSocket();
  await say(ben, ada, "before");
  const newPhone = await openOtherPhone(server);
  expect(await signInOn(newPhone, ben)).toEqual({ kind: "signedIn" });

  // An open chat asks for the friend's key ahead of what has waited.
  await ada.getChangedFriend(ben.userNumber);
  // Ada has asked for Ben's new key by now, yet "before" was sent under the old one. It must still
  // be readable, even by an app that has just started.
  const restarted = await ada.restart();
  await eventually(() => textsOf(restarted, ben)).toEqual(["hello", "before"]);
});

test("all that a friend wrote on a phone that he had for a while comes, however many pages that takes", async () => {
  const { server, ada } = await adaSignedIn();
  const ben = await openAccountPhone(server, "Ben");
  await befriend(ada, ben);
  await ada.goOffline();
  const triedPhone = Object.assign(await openOtherPhone(server), { userNumber: ben.userNumber });
  expect(await signInOn(triedPhone, ben)).toEqual({ kind: "signedIn" });
  // Each text has 33,000 characters (11 times 3000), so the twelve come to about 396,000, too much
  // for a single page.
  const long = "a long text".repeat(3000);
  const texts = Array.from({ length: 12 }, (_, index) => `${index}: ${long}`);
  for (const text of texts) await say(triedPhone, ada, text);
  // Back on his first phone, Ben has changed keys twice while Ada was offline. The key of the
  // tried phone was never his current one while she was connected.
  expect(await signInOn(ben, ben)).toEqual({ kind: "signedIn" });
  await ada.goOnline();
  // The number before the colon is enough to tell the texts apart: "7: a long text…" gives 7.
  const numbers = async () => (await textsOf(ada, ben)).map((text) => Number.parseInt(text, 10));
  // The keys are 0 to 11, so a text that is lost, doubled or out of order fails the test.
  await eventually(numbers).toEqual([...texts.keys()]);
});

test("what only a linked device has read is said to be missing on the next phone, once in each chat", async () => {
  const { server, ada } = await adaSignedIn();
  const ben = await openAccountPhone(server, "Ben");
  await befriend(ada, ben);
  const laptop = await ada.openSecondDevice();
  await noteDevices(ada, laptop);
  await ada.goOffline();
  for (const text of ["one", "two"]) await say(ben, ada, text);
  await eventually(() => textsOf(laptop, ben)).toEqual(["one", "two"]);
  await eventually(() => rowWith(ben, ada, "two")).toMatchObject({
    deliveredTime: expect.any(Number),
  });

  const newPhone = Object.assign(await openOtherPhone(server), { userNumber: ada.userNumber });
  // Cut off before the sign-in, so that "three" is already waiting when this phone first connects.
  newPhone.device.setConnected(false);
  expect(await signInOn(newPhone, ada)).toEqual({ kind: "signedIn" });
  // Ben has to learn Ada's new key first, or "three" would be meant for the phone she has left.
  await ben.getChangedFriend(ada.userNumber);
  await say(ben, ada, "three");
  await newPhone.goOnline();
  const notices = async () =>
    (await rowsOf(newPhone, ben)).filter(({ type }) => type === EMsgTypes.keyChanged);
  // The content tells two kinds of notice apart: here it is this phone's own public key, while the
  // notice of Ben's new key further down has an empty one.
  await eventually(notices).toMatchObject([{ content: newPhone.corvelService.get().publicKey }]);
  // It stands in their place, above what he has written since.
  const { dbService } = newPhone;
  await eventually(() => textsOf(newPhone, ben)).toEqual(["three"]);
  const last = () => dbService.getLastMessageForChatInPreferences(chatOf(ada, ben), ada.userNumber);
  expect(last()).toMatchObject({ type: EMsgTypes.text });
  // It hides no later news of Ben's key.
  const bensNext = await openOtherPhone(server);
  expect(await signInOn(bensNext, ben)).toEqual({ kind: "signedIn" });
  // The empty object matches whatever the first notice holds; the length of the list and the
  // second entry are what is checked.
  await eventually(notices).toMatchObject([{}, { content: "" }]);
  // He isn't asked to send again what was delivered: whoever takes an account over would get it, too.
  expect(await rowWith(ben, ada, "two")).toMatchObject({ isMediaDeliveryFailed: false });
});
