/*
 * Runs whole phones against a test server and checks who may lock whom out of a chat after a
 * screenshot, who may lift such a lock, and what repeated, late or reordered messages do to it. A
 * test changes one phone through its services, by `sendByHand` or by raw control messages, then
 * polls the stored chat of another with `eventually`. The lock fields are maps keyed by user
 * number, so the same chat row holds both people's settings. Where something must not happen, a
 * later message or an emptied queue shows that the phone has got past the point at which it could
 * have happened.
 */
import { chatOf, eventually, say, sendByHand } from "@testing/phones/chatting";
import {
  chatOn,
  chattingPair,
  open,
  rowsOn,
  startChat,
  waitingFor,
  withServer,
} from "@testing/phones/controlling";
import { expect, test, vi } from "vitest";
import { EConvoType, EMsgTypes, EScoketEvents, ESSBlockMode } from "@/wire/enums";
import { recordFrom } from "@/wire/json";

withServer();

test("a screenshot locks its taker out, who can't lift that or the other's protection", async () => {
  const [ada, bob] = [await open("Ada"), await open("Bob")];
  const [a, b] = [ada.userNumber, bob.userNumber];
  await ada.messagesService.friendsOnSocketSync();
  // He may be listed before this phone knows him as a friend.
  await ada.dbService.saveBlockUponSsNumbers([b]);
  const chatId = await startChat(ada, bob);
  // Applied twice on purpose: Bob's chat must still show a single protection row.
  await ada.messagesService.applyBlockUponSsToConversation(chatId, b);
  await ada.messagesService.applyBlockUponSsToConversation(chatId, b);
  await eventually(() => rowsOn(bob, chatId, EMsgTypes.screenShotProtection)).toHaveLength(1);

  const shot = { to: a, text: "-", type: EMsgTypes.screenShot };
  await bob.messagesService.sendText(shot);
  const locked = {
    enableChatLock: { [a]: true },
    blockUponSsFor: { [a]: true },
    chatLockedFor: { [b]: true },
  };
  await eventually(() => chatOn(bob, chatId)).toMatchObject(locked);

  // Bob claims three things that aren't his to decide: that Ada's lock is off, that her screenshot
  // block is off, and that he is no longer locked out. Only the entry `[b]: true` under
  // `enableChatLockObj` concerns his own protection.
  const content = JSON.stringify({
    enableChatLockObj: { [a]: false, [b]: true },
    blockUponSsForObj: { [a]: false },
    chatLockedForObj: { [b]: false },
    messageNotAdded: true,
  });
  bob.emitControlMessage({ to: a, type: EMsgTypes.chatLockOnSSMsg, content });
  bob.emitControlMessage({ to: a, type: EMsgTypes.ssUnblockRequest });
  // Ada keeps her three entries and takes over just Bob's own lock. His lock comes from the first
  // message and the count of 1 from the second, so this state can't be reached before both have
  // been handled.
  await eventually(() => chatOn(ada, chatId)).toMatchObject({
    ...locked,
    enableChatLock: { [a]: true, [b]: true },
    ssUnblockRequestFor: { [b]: 1 },
  });
  // `messageNotAdded` keeps the settings message from becoming a row in the chat.
  expect(await rowsOn(ada, chatId, EMsgTypes.chatLockOnSSMsg)).toEqual([]);
  expect(await rowsOn(ada, chatId, EMsgTypes.screenShotProtection)).toHaveLength(1);
});

test("nobody is locked out by his friend's word alone, who says that he has taken a screenshot", async () => {
  const { ada, bob, chatId } = await chattingPair();
  const b = bob.userNumber;
  const locks = { chatLockedForObj: { [b]: true }, enableChatLockObj: { [ada.userNumber]: true } };
  const content = JSON.stringify({ ...locks, messageNotAdded: true });
  // The same claim goes out in two ways, as a handmade message and as lock data through the
  // server, since neither may lock Bob out.
  await sendByHand(ada, bob, { type: EMsgTypes.chatLockOnSSMsg, content });
  ada.messagesService.emitChatLockDataToServer({ chatId, to: b, ...locks });
  // Nothing visible marks a claim that was turned down, so an ordinary message follows it. Once
  // that has arrived, the locks can be read.
  await say(ada, bob, "after");
  await eventually(() => rowsOn(bob, chatId)).toContain("after");
  expect(await chatOn(bob, chatId)).toMatchObject({
    enableChatLock: { [ada.userNumber]: true },
    chatLockedFor: {},
  });
  // An empty object in `toMatchObject` also matches one that has entries, so the check above says
  // nothing about Bob's own entry. This one does, and accepts both a missing entry and false.
  expect((await chatOn(bob, chatId))?.chatLockedFor[b]).toBeFalsy();
});

test("a screenshot locks its taker out, also when a kill comes in between", async () => {
  const { ada, bob, chatId } = await chattingPair();
  await ada.dbService.saveBlockUponSsNumbers([bob.userNumber]);
  const locking = vi.spyOn(ada.dbService, "getScreenshotSettings");
  // A promise that never settles stops Ada's phone in the middle of handling the screenshot, which
  // stands for the kill.
  locking.mockReturnValue(new Promise(() => {}));
  const shot = { to: ada.userNumber, text: "-", type: EMsgTypes.screenShot };
  await bob.messagesService.sendText(shot);
  // Restarting before the handling has reached this call would test an ordinary late delivery
  // instead of an interrupted one.
  await eventually(() => locking.mock.calls).toHaveLength(1);

  const restarted = await ada.restart();
  const chatLockedFor = { [bob.userNumber]: true };
  await eventually(() => chatOn(restarted, chatId)).toMatchObject({ chatLockedFor });
});

test("whoever has been let in again isn't locked out by a device that hears of his screenshot late", async () => {
  const { ada, bob, chatId } = await chattingPair();
  const [a, b] = [ada.userNumber, bob.userNumber];
  await ada.dbService.saveBlockUponSsNumbers([b]);
  await ada.messagesService.applyBlockUponSsToConversation(chatId, b);
  await eventually(() => chatOn(bob, chatId)).toMatchObject({ blockUponSsFor: { [a]: true } });
  const tablet = await ada.openSecondDevice();
  // The tablet gets the same setting as Ada's phone, so it has a reason of its own to lock Bob out
  // when the old screenshot reaches it.
  await tablet.dbService.saveBlockUponSsNumbers([b]);
  await tablet.goOffline();
  await bob.messagesService.sendText({ to: a, text: "-", type: EMsgTypes.screenShot });
  await eventually(() => chatOn(ada, chatId)).toMatchObject({ chatLockedFor: { [b]: true } });
  const letIn = { chatId, to: b, chatLockedForObj: { [b]: false } };
  // The callback is awaited so that letting Bob in has been answered before the tablet comes back.
  await new Promise((resolve) => ada.messagesService.emitChatLockDataToServer(letIn, resolve));
  await eventually(() => chatOn(bob, chatId)).toMatchObject({ chatLockedFor: { [b]: false } });

  await tablet.goOnline();
  await eventually(() => rowsOn(tablet, chatId, EMsgTypes.screenShot)).toHaveLength(1);
  // The row alone doesn't show that the tablet is done. With nothing left waiting for it, it has
  // had its chance to lock Bob out.
  await eventually(() => waitingFor(tablet)).toEqual([]);
  expect(await chatOn(tablet, chatId)).toMatchObject({ chatLockedFor: { [b]: false } });
  // Bob's phone is checked too, because the tablet could spare its own copy of the chat and still
  // send him a new lock.
  expect(await chatOn(bob, chatId)).toMatchObject({ chatLockedFor: { [b]: false } });
});

test("whoever is locked out again isn't let in by an older message that waited for his other device", async () => {
  const { ada, bob, chatId } = await chattingPair();
  const b = bob.userNumber;
  const screenshot = { to: ada.userNumber, text: "-", type: EMsgTypes.screenShot };
  await ada.dbService.saveBlockUponSsNumbers([b]);
  const tablet = await bob.openSecondDevice();
  await bob.messagesService.sendText(screenshot);
  await eventually(() => chatOn(tablet, chatId)).toMatchObject({ chatLockedFor: { [b]: true } });
  // Puts a request count on the tablet by hand, so that the end of the test can tell whether
  // catching up has cleared it.
  await tablet.dbService.incrementSsUnblockRequestFor(chatId, b, b);
  await tablet.goOffline();
  const content = JSON.stringify({ chatLockedForObj: { [b]: false }, messageNotAdded: true });
  ada.emitControlMessage({ to: b, type: EMsgTypes.screenShotProtection, content, chatId });
  await eventually(() => chatOn(bob, chatId)).toMatchObject({ chatLockedFor: { [b]: false } });
  await bob.messagesService.sendText(screenshot);
  await eventually(() => chatOn(bob, chatId)).toMatchObject({ chatLockedFor: { [b]: true } });

  // Makes sure of the premise: the tablet has yet to hear that Bob was let in and then locked out
  // again. Its entry has to end as true, although the false in between arrives late.
  expect(waitingFor(tablet)).not.toEqual([]);
  await tablet.goOnline();
  await eventually(() => waitingFor(tablet)).toEqual([]);
  const locks = await chatOn(tablet, chatId);
  expect(locks).toMatchObject({ chatLockedFor: { [b]: true } });
  expect(locks?.ssUnblockRequestFor[b]).toBeFalsy();
});

test.each(["", "silently "])(
  "whoever is locked out again isn't let in by an earlier word that his friend's phone %srepeats",
  async (silently) => {
    const { ada, bob, chatId } = await chattingPair();
    const [a, b] = [ada.userNumber, bob.userNumber];
    await ada.dbService.saveBlockUponSsNumbers([b]);
    const type = EMsgTypes.screenShotProtection;
    // The first case sends `messageNotAdded` as false, the second as true, so the rule is tested
    // both for a message that may show in the chat and for a silent one.
    const locks = { chatLockedForObj: { [b]: false }, messageNotAdded: silently !== "" };
    // The time is fixed once and used for both sendings. The repeat is thus the same message,
    // older than the screenshot that locks Bob out again.
    const letIn = {
      type,
      content: JSON.stringify(locks),
      created: String(ada.getUniqueMessageTime()),
    };
    await sendByHand(ada, bob, letIn);
    await eventually(() => chatOn(bob, chatId)).toMatchObject({ chatLockedFor: { [b]: false } });
    await bob.messagesService.sendText({ to: a, text: "-", type: EMsgTypes.screenShot });
    await eventually(() => chatOn(bob, chatId)).toMatchObject({ chatLockedFor: { [b]: true } });

    await sendByHand(ada, bob, letIn);
    await say(ada, bob, "after");
    await eventually(() => rowsOn(bob, chatId)).toContain("after");
    expect(await chatOn(bob, chatId)).toMatchObject({ chatLockedFor: { [b]: true } });
  },
);

test("who protects each of his chats does so too when a stranger opens one", async () => {
  const [ada, bob] = [await open("Ada"), await open("Bob")];
  await bob.messagesService.friendsOnSocketSync();
  const lists = { excludedNumbers: [], specificNumbers: [] };
  await bob.dbService.saveSsBlockGlobalSetting({ mode: ESSBlockMode.BLOCK_EVERYONE, ...lists });
  await say(ada, bob, "hello");
  const enableChatLock = { [bob.userNumber]: true };
  await eventually(() => chatOn(ada, chatOf(ada, bob))).toMatchObject({ enableChatLock });
});

test("whoever opens a chat without end isn't told each time how it is protected", async () => {
  const { ada, bob, chatId } = await chattingPair();
  // Spying starts after the pair has been set up, so what was sent for that isn't counted.
  const emitted = vi.spyOn(ada.socketService, "emitSocketEvent");
  const creation = { type: EConvoType.CREATE, to: ada.userNumber, conversation: { chatId } };
  for (let round = 0; round < 10; round++) {
    await bob.socketService.askServer(EScoketEvents.convoConfig, creation);
  }
  await say(bob, ada, "after");
  await eventually(() => rowsOn(ada, chatId)).toContain("after");
  const locks = emitted.mock.calls.filter(
    ([, event]) => recordFrom(event).type === EConvoType.UPDATE_CHAT_LOCK,
  );
  // Leaves room for up to two updates, whereas an answer to each of the ten rounds would give ten.
  expect(locks.length).toBeLessThan(3);
});

test("a chat that begins anew gets the account's own lock, though the server knows of that", async () => {
  const { ada, bob, chatId } = await chattingPair();
  const a = ada.userNumber;
  // Leaves Ada's stored chat with her lock on, while `said` below has it off. The row must change
  // from true to false even though the value is already among what was said.
  const left = { enableChatLockObj: { [a]: true }, chatLockedForObj: {}, blockUponSsForObj: {} };
  await ada.dbService.updateConversationChatLockOnSS(chatId, left, a);
  const said = { enableChatLock: { [a]: false } };
  await ada.messagesService.sendMyScreenshotLocksToFriend(chatId, bob.userNumber, { said });
  expect(await chatOn(ada, chatId)).toMatchObject(said);
});

test("a request to be let back in counts once, however often it arrives", async () => {
  const { ada, bob, chatId } = await chattingPair();
  const first = String(bob.getUniqueMessageTime());
  const second = String(bob.getUniqueMessageTime());
  // Sends the requests, then a message whose text contains their times. The two calls below
  // therefore wait for different texts, and the second can't be satisfied by the first one's row.
  const ask = async (phone: typeof ada, ...times: string[]) => {
    for (const created of times) {
      await sendByHand(bob, ada, { type: EMsgTypes.ssUnblockRequest, created });
    }
    await say(bob, ada, `after ${times}`);
    await eventually(() => rowsOn(phone, chatId)).toContain(`after ${times}`);
    expect((await chatOn(phone, chatId))?.ssUnblockRequestFor).toEqual({ [bob.userNumber]: 2 });
  };
  // Four deliveries with two different times count as 2. After the restart `second` comes once
  // more and the count stays 2, so the times already counted must outlast the running app.
  await ask(ada, first, first, second, first);
  await ask(await ada.restart(), second);
});

test("an offline lock is its sender's, and only its owner lifts it", async () => {
  const { ada, bob, chatId } = await chattingPair();
  const [a, b] = [ada.userNumber, bob.userNumber];
  const type = EMsgTypes.offlineLock;
  await ada.dbService.updateConversationOfflineLock(chatId, true, a);
  // Content that can't be parsed must leave no row, so the two messages give one. The second names
  // Bob as the lock's owner, yet the lock is stored under Ada, who sent it.
  ada.emitControlMessage({ to: b, type, content: "{broken" });
  ada.emitControlMessage({ to: b, type, content: JSON.stringify({ isLocked: true, user: b }) });
  await eventually(() => rowsOn(bob, chatId, type)).toHaveLength(1);
  expect(await chatOn(bob, chatId)).toMatchObject({ offlineLocked: true, offlineLockedBy: a });

  // Bob names Ada in the content, but he is the sender, so her lock has to stay.
  bob.emitControlMessage({ to: a, type, content: JSON.stringify({ isLocked: false, user: a }) });
  await say(bob, ada, "after");
  await eventually(() => rowsOn(ada, chatId)).toContain("after");
  expect(await chatOn(ada, chatId)).toMatchObject({ offlineLocked: true, offlineLockedBy: a });
  // The broken message mustn't stay in Bob's queue either, where it would wait for ever.
  await eventually(() => waitingFor(bob)).toEqual([]);
});
