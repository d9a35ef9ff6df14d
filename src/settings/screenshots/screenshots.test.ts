/*
 * Runs the screenshot policy and the lockout list between simulated phones and a test server, to
 * the point where the other person's chat record shows the locks. The tests save settings on one
 * device, then cut connections, restart, erase the chat or change the same list on a second
 * device. They wait with eventually until server, chats and settings agree, because telling the
 * others goes on after a save returns.
 */
import { allTold, caughtUp, eventually, say } from "@testing/phones/chatting";
import {
  chatOn,
  load as loadChats,
  rowsOn,
  server,
  startChat,
  withServer,
} from "@testing/phones/controlling";
import { befriend, noteDevices, openMessenger } from "@testing/phones/messenger";
import { openOtherPhone, signInOn } from "@testing/phones/signIn";
import { expect, test, vi } from "vitest";
import { delay } from "@/core/async/deadline";
import { createChatID } from "@/wire/chatId";
import { EConvoType, EMsgTypes, EScoketEvents } from "@/wire/enums";

withServer();

const load = async () => ({
  ...(await loadChats()),
  ...(await import("@/messaging/control/chats/erasing")),
  ...(await import("@/messaging/outbox/establish")),
  ...(await import("@/services/security/screenshotSettings")),
});
const open = (name: string) => openMessenger(server, name, { load });

/**
 * What the server holds for account about other: the policy as a number, whether other is on the
 * policy's list, and whether a screenshot locks other out.
 */
const serverSays = (account: string, other: string) => {
  const { onScreenshotList, blockUponScreenshot } = server.store.contacts.between(account, other);
  return [
    server.store.accounts.get(account).profile.ssPolicy,
    onScreenshotList,
    blockUponScreenshot,
  ];
};

test("a policy saved offline and cut short by a kill reaches the friend, who can't undo it", async () => {
  const [before, bob] = [await open("Ada"), await open("Bob")];
  const [a, b] = [before.userNumber, bob.userNumber];
  const chatId = await startChat(before, bob);
  // Everything up to the restart happens offline, so the policy can reach the server only if the
  // phone stored it as still to be told.
  await before.goOffline();
  await before.saveScreenshotPolicy({
    mode: "SPECIFIC_CONTACT",
    excludedNumbers: ["444444444"],
    specificNumbers: [b],
  });
  const ada = await before.restart();
  await ada.goOnline();
  await ada.messagesService.friendsOnSocketSync();

  // 3 is what the server holds for SPECIFIC_CONTACT. Bob is on that list, and no screenshot locks
  // him out.
  await eventually(() => serverSays(a, b)).toEqual([3, true, false]);
  await eventually(() => chatOn(bob, chatId)).toMatchObject({ enableChatLock: { [a]: true } });
  // Bob tries to lift the lock under Ada's number, which is not his to change.
  const maps = { enableChatLock: { [a]: false }, chatLockedFor: {}, blockUponSsFor: {} };
  const forged = { type: EConvoType.UPDATE_CHAT_LOCK, chatId, to: a, ...maps };
  // The server answers "ok" all the same, so the reply proves nothing. The checks after the next
  // restart show whether the lock held.
  const reply = await bob.socketService.askServer(EScoketEvents.convoConfig, forged);
  expect(reply).toMatchObject({ status: "ok" });
  // Sent after the forged event. Once it is in Ada's chat, the test goes on to look for traces of
  // what came before it.
  await say(bob, ada, "after");
  await eventually(() => rowsOn(ada, chatId)).toContain("after");

  const again = await ada.restart();
  await again.transport.conversationsMerged();
  await eventually(() => chatOn(again, chatId)).toMatchObject({ enableChatLock: { [a]: true } });
  expect(await again.dbService.getScreenshotSettings()).toEqual({
    mode: "SPECIFIC_CONTACT",
    excludedNumbers: ["444444444"],
    specificNumbers: [b],
    blockUponNumbers: [],
  });
  // Exactly one notice on each phone: restarting and connecting again must not announce the same
  // protection twice.
  for (const phone of [again, bob]) {
    expect(await rowsOn(phone, chatId, EMsgTypes.screenShotProtection)).toHaveLength(1);
  }
});

test("who is taken off the list is let back in, and stays protected as the policy says", async () => {
  const [ada, bob] = [await open("Ada"), await open("Bob")];
  const [a, b] = [ada.userNumber, bob.userNumber];
  const chatId = await startChat(ada, bob);
  await ada.saveBlockUponScreenshot([b]);
  await eventually(() => chatOn(bob, chatId)).toMatchObject({ blockUponSsFor: { [a]: true } });
  // A screenshot message from Bob stands for the screenshot itself, and it is Bob who gets locked
  // out.
  await bob.sendText({ to: a, text: "-", type: EMsgTypes.screenShot });
  await eventually(() => chatOn(bob, chatId)).toMatchObject({ chatLockedFor: { [b]: true } });

  const lists = { excludedNumbers: [], specificNumbers: [] };
  await ada.saveScreenshotPolicy({ mode: "OFF", ...lists });
  // One notice came with the lockout list and the second comes with the policy. Waiting for both
  // makes sure the policy has arrived before the locks are checked.
  await eventually(() => rowsOn(bob, chatId, EMsgTypes.screenShotProtection)).toHaveLength(2);
  // Being on the lockout list keeps the protection on by itself, so mode OFF doesn't lift it.
  const locked = { enableChatLock: { [a]: true }, chatLockedFor: { [b]: true } };
  for (const phone of [ada, bob]) expect(await chatOn(phone, chatId)).toMatchObject(locked);

  // With the policy off, the list was the last reason for protection. Emptying it clears all three
  // marks, also the lock that Bob's screenshot had set.
  await ada.saveBlockUponScreenshot([]);
  const free = {
    enableChatLock: { [a]: false },
    chatLockedFor: { [b]: false },
    blockUponSsFor: { [a]: false },
  };
  for (const phone of [ada, bob]) await eventually(() => chatOn(phone, chatId)).toMatchObject(free);
  await eventually(() => serverSays(a, b)).toEqual([0, false, false]);

  // Chats that begin after the policy was saved must follow it too, here with Cleo and then with
  // Dora.
  await ada.saveScreenshotPolicy({ mode: "BLOCK_EVERYONE", ...lists });
  const cleo = await open("Cleo");
  const later = await startChat(ada, cleo);
  await eventually(() => chatOn(cleo, later)).toMatchObject({ enableChatLock: { [a]: true } });
  // New phones of both people get the lock from the server, whoever began the chat.
  const begunByDora = await startChat(await open("Dora"), ada);
  const details = () => server.store.conversations.find(a, begunByDora)?.details;
  await eventually(details).toMatchObject({ enableChatLock: { [a]: true } });
});

test("a chat that the friend has begun as well, with this phone offline, is protected", async () => {
  const [ada, bob] = [await open("Ada"), await open("Bob")];
  const [a, b] = [ada.userNumber, bob.userNumber];
  await befriend(ada, bob);
  await ada.saveBlockUponScreenshot([b]);
  // Waits until nothing is left to tell. What protects the chat later must then come from the
  // chat's own appearance, not from this first round.
  await eventually(() => ada.prefs.UNSENT_PROTECTIONS.of(a).get()).toEqual({});
  await ada.goOffline();
  // Both sides now begin the same chat, Ada only on her phone and Bob through the server. The id
  // is made from the two numbers, so both mean one conversation.
  await ada.ensureLocalConversation(b);
  await say(bob, ada, "hello");
  await ada.goOnline();
  const locks = { enableChatLock: { [a]: true }, blockUponSsFor: { [a]: true } };
  await eventually(() => chatOn(bob, createChatID(a, b))).toMatchObject(locks);
});

test("a friend who has blocked the account isn't told again on each connection", async () => {
  const [ada, bob] = [await open("Ada"), await open("Bob")];
  await befriend(ada, bob);
  await ada.saveBlockUponScreenshot([bob.userNumber]);
  await ada.goOffline();
  await say(bob, ada, "hello");
  // Blocked after the list was saved and while Ada is offline, so her phone first meets the block
  // when it connects.
  server.store.contacts.block(bob.userNumber, ada.userNumber);
  const telling = vi.spyOn(ada.transport.socketService, "emitSocketEvent");
  const lock = expect.objectContaining({ type: EConvoType.UPDATE_CHAT_LOCK });
  // Counts only lock updates, since connecting may send other events as well.
  const told = () => telling.mock.calls.filter(([, event]) => lock.asymmetricMatch(event)).length;
  await ada.goOnline();
  await ada.transport.conversationsMerged();
  // The first connection has to try at least once. Without this check the zero at the end would
  // also pass if nothing were ever sent.
  await eventually(told).toBeGreaterThan(0);
  // The entry is dropped although Bob has blocked Ada. If it stayed, each connection would send it
  // again.
  await eventually(() => ada.prefs.UNSENT_PROTECTIONS.of(ada.userNumber).get()).toEqual({});
  await ada.goOffline();
  telling.mockClear();
  await ada.goOnline();
  await ada.transport.conversationsMerged();
  expect(told()).toBe(0);
});

test("what is chosen while a chat is erased holds once it comes back", async () => {
  const [ada, bob] = [await open("Ada"), await open("Bob")];
  const [a, b] = [ada.userNumber, bob.userNumber];
  const chatId = await startChat(ada, bob);
  await ada.saveBlockUponScreenshot([b]);
  await eventually(() => chatOn(bob, chatId)).toMatchObject({ blockUponSsFor: { [a]: true } });
  // Erased on Ada's side only. The emptied list is saved while her phone has no such chat, and
  // Bob's message then brings the chat back.
  await ada.eraseChatForMe(chatId);
  await ada.saveBlockUponScreenshot([]);

  await say(bob, ada, "again");
  await eventually(() => rowsOn(ada, chatId)).toEqual(["again"]);
  const free = { enableChatLock: { [a]: false }, blockUponSsFor: { [a]: false } };
  for (const phone of [ada, bob]) {
    // Restarted and merged with the server again, so that an old lock kept in either place would
    // show up.
    const again = await phone.restart();
    await again.transport.conversationsMerged();
    await eventually(() => chatOn(again, chatId)).toMatchObject(free);
  }
});

test("of two lists chosen apart, the one that holds is the one that the chat follows", async () => {
  const [ada, bob] = [await open("Ada"), await open("Bob")];
  const a = ada.userNumber;
  const chatId = await startChat(ada, bob);
  const laptop = await ada.openSecondDevice();
  await laptop.transport.conversationsMerged();
  // The phone misses the laptop's choice and makes its own later one offline. The later choice
  // must win, though it reaches the server after the other.
  await ada.goOffline();
  await laptop.saveBlockUponScreenshot([bob.userNumber]);
  await eventually(() => chatOn(bob, chatId)).toMatchObject({ blockUponSsFor: { [a]: true } });
  // The list on Ada's phone was empty before, too.
  await ada.saveBlockUponScreenshot([]);
  await ada.goOnline();

  const free = { enableChatLock: { [a]: false }, blockUponSsFor: { [a]: false } };
  for (const phone of [bob, laptop, ada]) {
    await eventually(() => chatOn(phone, chatId)).toMatchObject(free);
  }
  expect(await ada.dbService.getBlockUponSsNumbers()).toEqual([]);
});

test("a list holds that was emptied just as another device's came in", async () => {
  const [ada, bob] = [await open("Ada"), await open("Bob")];
  const chatId = await startChat(ada, bob);
  const laptop = await ada.openSecondDevice();
  for (const device of [ada, laptop]) await noteDevices(device, ada, laptop);
  // Taken before the spy replaces it, or the mock would call itself.
  const { noteIfLatest } = ada.dbService;
  let emptied: Promise<void> | undefined;
  // Puts Ada's own change right after the check that the laptop's list is the latest and before
  // the caller acts on that answer. The list that came in must not overwrite hers then.
  vi.spyOn(ada.dbService, "noteIfLatest").mockImplementationOnce(async (...choice) => {
    const isLatest = await noteIfLatest(...choice);
    emptied = ada.saveBlockUponScreenshot([]);
    // Gives the change up to 100 ms to finish. Awaiting it alone could hang for good if it has to
    // wait for the very handler that is paused here.
    await Promise.race([emptied, delay(100)]);
    return isLatest;
  });
  await laptop.saveBlockUponScreenshot([bob.userNumber]);
  // Until the mock has run there is no promise, and awaiting undefined would go straight on.
  await eventually(() => emptied !== undefined).toBe(true);
  await emptied;
  await allTold(ada);
  await caughtUp(server, laptop);
  for (const { dbService } of [ada, laptop]) {
    await eventually(() => dbService.getBlockUponSsNumbers()).toEqual([]);
  }
  const free = { blockUponSsFor: { [ada.userNumber]: false } };
  await eventually(() => chatOn(bob, chatId)).toMatchObject(free);
});

test("a new phone gets the policy, its list and whom a screenshot locks out", async () => {
  const [ada, bob, cleo] = [await open("Ada"), await open("Bob"), await open("Cleo")];
  await startChat(ada, bob);
  await startChat(ada, cleo);
  const policy = {
    mode: "EVERYONE_EXCLUDE",
    excludedNumbers: [bob.userNumber],
    specificNumbers: [],
  } as const;
  await ada.saveScreenshotPolicy(policy);
  await ada.saveBlockUponScreenshot([cleo.userNumber]);
  // 2 is what the server holds for EVERYONE_EXCLUDE. Cleo is not among the excluded, hence false,
  // but a screenshot locks her out.
  await eventually(() => serverSays(ada.userNumber, cleo.userNumber)).toEqual([2, false, true]);

  // This phone starts without Ada's data, so the settings it shows after signing in must have come
  // from the server.
  const phone = await openOtherPhone(server);
  expect(await signInOn(phone, ada)).toEqual({ kind: "signedIn" });
  await phone.transport.InitSocket();
  await phone.messagesService.friendsOnSocketSync();
  const settings = { ...policy, blockUponNumbers: [cleo.userNumber] };
  await eventually(() => phone.dbService.getScreenshotSettings()).toEqual(settings);
});
