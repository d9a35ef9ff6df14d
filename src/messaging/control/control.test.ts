/*
 * Plays phones against one running test server and checks what control events, synced settings and
 * the lists of a new connection leave behind in a phone's database and shared state. A scenario
 * opens its phones, often lets them chat once, and then sends events between them or hands events
 * straight to a phone's handlers. Taking a phone offline makes events wait on the server, so that
 * reconnecting delivers them. As delivery is asynchronous, results are polled, and an ordinary
 * text or an emptied queue marks the point by which an ignored event would have shown its effect.
 */
import { chatOf, eventually, say, sendByHand, waitingOn } from "@testing/chatting";
import { befriend, type Messenger, openMessenger } from "@testing/messenger";
import { startTestServer, type TestServer } from "@testing/server";
import { afterAll, beforeAll, describe, expect, test, vi } from "vitest";
import { createChatID } from "@/wire/chatId";
import { ECALLSTATES, EConvoType, EMsgTypes, EScoketEvents } from "@/wire/enums";

// Single waits in here may take 15 seconds, which is already more than Vitest's default of five
// for a whole test.
vi.setConfig({ testTimeout: 60_000 });

/**
 * Started once for the whole file, and nothing here empties its store between tests. A test should
 * therefore look only at accounts and chats of its own.
 */
let server: TestServer;
beforeAll(async () => {
  server = await startTestServer();
});
afterAll(() => server.stop());

/**
 * The exports are merged into one object, so where two modules export the same name, the later one
 * in this list wins.
 */
const load = async () => ({
  ...(await import("@/messaging")),
  ...(await import("@/core/alerts")),
  ...(await import("@/core/channels")),
  ...(await import("@/core/media/mediaPaths")),
  ...(await import("@/core/clock")),
  ...(await import("../send/control")),
  ...(await import("../send/text")),
  ...(await import("./ports")),
});
/**
 * Derived from load, so a module added there shows up on the phones with its types.
 */
type Phone = Messenger<Awaited<ReturnType<typeof load>>>;

const open = (name: string) => openMessenger(server, name, { load });
const chatOn = (phone: Phone, chatId: string) => phone.dbService.getConversationsbyId(chatId);
const friendOn = (phone: Phone, of: Phone) => phone.dbService.getFriendByNumber(of.userNumber);

/**
 * Gives back contents alone. Notices can have an empty content, as those of the timer do, so tests
 * count their rows instead of comparing them.
 */
async function rowsOn(phone: Phone, chatId: string, type: string = EMsgTypes.text) {
  const rows = await phone.dbService.getMessagebyChatId(chatId);
  return rows.filter((row) => row.type === type).map(({ content }) => content);
}

const waitingFor = (phone: Phone) => waitingOn(server, phone);

/**
 * Returns only once the second phone has stored the greeting, so a test can cut that phone's
 * connection or edit its chat right away without racing the first message. The "hello" stays in
 * the chat, and later expectations have to reckon with it.
 */
async function startChat(a: Phone, b: Phone): Promise<string> {
  await befriend(a, b);
  await say(a, b, "hello");
  await eventually(() => rowsOn(b, chatOf(a, b))).toEqual(["hello"]);
  return chatOf(a, b);
}

async function chattingPair() {
  const ada = await open("Ada");
  const bob = await open("Bob");
  return { ada, bob, chatId: await startChat(ada, bob) };
}

/** A linked device that has its chats and friends, and of which `first` knows. */
async function linkDevice(first: Phone): Promise<Phone> {
  // Both device ids go into the first phone's database, its own included. The chats are awaited
  // before the friends are synced, because a test that went on earlier could change chats that the
  // second device doesn't have yet.
  const second = await first.openSecondDevice();
  for (const { device } of [first, second]) {
    await first.dbService.addOrUpdateUserDevice({ deviceUdid: device.info.uniqueId });
  }
  await second.transport.conversationsMerged();
  await second.messagesService.friendsOnSocketSync();
  return second;
}

describe("the lists of a new connection", () => {
  test("bring what changed while the phone was away, and spare what is the phone's own", async () => {
    const { ada, bob, chatId } = await chattingPair();
    // The update time lies a minute ahead, so the phone's own record counts as newer than the chat
    // in the server's list. Favourite and pin must survive the merge along with it.
    const own = { isFavorite: true, chatPinTime: "5", updated: String(Date.now() + 60_000) };
    await bob.dbService.updateConversationsbyId(chatId, own);
    await bob.goOffline();
    // Written straight into the database while offline, so the server knows nothing of this lock
    // on Ada. The lock that Ada sets on Bob below must be added to it: the expected map has both
    // numbers.
    await bob.dbService.updateConversationChatLockOnSS(chatId, {
      chatLockedForObj: { [ada.userNumber]: true },
    });

    const to = bob.userNumber;
    ada.messagesService.emitBubbleMessageTimerEvent({ chatId, bubbleMessageTimer: 30 }, bob);
    ada.messagesService.emitOfflineLockEvent({ chatId }, to, true);
    const locks = { chatId, to, chatLockedForObj: { [to]: true } };
    // The callback is the promise's resolve function, so Bob stays offline until it has been
    // called for this last of the three changes. Reconnecting sooner could fetch a list without
    // them.
    await new Promise((stored) => ada.messagesService.emitChatLockDataToServer(locks, stored));
    await bob.goOnline();
    await bob.transport.conversationsMerged();

    expect(await chatOn(bob, chatId)).toMatchObject({
      ...own,
      bubbleMessageTimer: 30,
      offlineLocked: true,
      offlineLockedBy: ada.userNumber,
      chatLockedFor: { [ada.userNumber]: true, [to]: true },
    });
  });

  test("keep a request that was accepted elsewhere, and drop one that is gone", async () => {
    const bob = await open("Bob");
    // Has to be set before the strangers write. It makes a first message from somebody unknown
    // arrive as a request, which the loop confirms through isSpam.
    server.store.accounts.update(bob.userNumber, { allowMessages: ECALLSTATES.ALLOW_CONTACT_REQ });
    const ada = await open("Ada");
    const eve = await open("Eve");
    for (const stranger of [ada, eve]) {
      await say(stranger, bob, "may I?");
      await eventually(() => rowsOn(bob, chatOf(stranger, bob))).toEqual(["may I?"]);
      expect(await chatOn(bob, chatOf(stranger, bob))).toMatchObject({ isSpam: true });
    }

    await bob.goOffline();
    // Editing the store directly stands for what Bob did on another device, and no event tells
    // this phone of it. After reconnecting it must tell the two apart: the merge turns Ada's
    // request into a chat, while Eve's is marked as deleted for Bob and is dropped.
    const { conversations } = server.store;
    conversations.updateMember(chatOf(ada, bob), bob.userNumber, { isSpam: false });
    conversations.updateMember(chatOf(eve, bob), bob.userNumber, { isDeleted: true });
    await bob.goOnline();

    await eventually(() => chatOn(bob, chatOf(eve, bob))).toBeNull();
    expect(await chatOn(bob, chatOf(ada, bob))).toMatchObject({ isSpam: false });
    expect(await rowsOn(bob, chatOf(ada, bob))).toEqual(["may I?"]);
  });

  test("an erasure that was missed spares what was written after it", async () => {
    const { ada, bob, chatId } = await chattingPair();
    await bob.goOffline();
    // The erasure and the new text both wait for Bob. He must lose "hello" but keep the chat and
    // what was written after the erasure, so the erasure can't simply empty the chat as it stands
    // when it is handled.
    await ada.messagesService.deleteChatForEveryOne(bob);
    await say(ada, bob, "let's start again");
    await bob.goOnline();

    await eventually(() => rowsOn(bob, chatId)).toEqual(["let's start again"]);
    await eventually(() => waitingFor(bob)).toEqual([]);
    expect(await chatOn(bob, chatId)).not.toBeNull();
  });
});

test("a listed group is stored once, and follows the server's changes", async () => {
  const ada = await open("Ada");
  const members = JSON.stringify([ada.userNumber, "222222222"]);
  const entry = {
    groupId: "group-1",
    groupName: "Walkers",
    admins: '["222222222","222222222"]',
    groupParticipants: members,
    users: members,
    lastUpdate: 1000,
  };
  const { processGroupInit } = ada.messagesService;
  await processGroupInit(entry);
  // A later time alone is no change, so the stored group keeps "1000" and not "2000". The entry
  // after it has a user list that can't be parsed and leaves no trace, not even its name. The
  // admin who is listed twice is stored once.
  await processGroupInit({ ...entry, lastUpdate: 2000 });
  await processGroupInit({ ...entry, groupName: "Broken", users: "[" });
  const stored = { isGroup: true, admin: ["222222222"], groupName: "Walkers", updated: "1000" };
  expect(await ada.dbService.getAllGroups()).toMatchObject([stored]);

  // A real change brings its time along: the new name is stored with "3000". The expected array
  // has one element, so this also shows that no second group was added.
  await processGroupInit({ ...entry, groupName: "Runners", lastUpdate: 3000 });
  expect(await ada.dbService.getAllGroups()).toMatchObject([
    { ...stored, groupName: "Runners", updated: "3000" },
  ]);
});

test("another account's badge counts what is unread here and on the server, and never falls", async () => {
  const ada = await open("Ada");
  const userNumber = "222222222";
  await ada.dbService.addRemeberAccount({ userNumber, userName: "Work" });
  const unread = { conversationId: "chat", created: "1", time: "1", type: "text", content: "hi" };
  // Stored for the other account while Ada is signed in, which makes this the one unread message
  // that the phone itself adds to the count.
  await ada.dbService.addMessage(unread, { account: userNumber });

  // The server's 4 and the one message here make 5. The next count of 2 would make 3, but the
  // badge keeps the higher 5.
  for (const count of [4, 2]) {
    await ada.messagesService.processRememberedAccountCount({ message: [{ userNumber, count }] });
    expect(await ada.dbService.getRememberAccount(userNumber)).toMatchObject({ unreadCount: 5 });
  }
});

test("a friend list that is cut off midway is complete after the restart", async () => {
  // Stays unconnected at first, because the accounts must exist and the spies must be in place
  // before the friend list is fetched.
  const ada = await openMessenger(server, "Ada", { load, connect: false });
  const numbers = Array.from({ length: 130 }, (_, index) => String(700_000_000 + index));
  for (const number of numbers) {
    server.store.accounts.create(number, ada.publicKey, { userName: "Friend" });
    server.store.contacts.befriend(ada.userNumber, number, "Friend");
  }

  // The app dies while it stores the second page.
  const { addFriend } = ada.dbService;
  // The first 110 calls reach the real addFriend, which was taken out before the spy replaced it.
  // The next one resolves `died` and returns a promise that never settles, so the sync stops there
  // without an error that it could handle.
  const died = new Promise<void>((die) => {
    let stored = 0;
    vi.spyOn(ada.dbService, "addFriend").mockImplementation((...friend) =>
      ++stored <= 110 ? addFriend(...friend) : new Promise(() => die()),
    );
  });
  // Only the pages may bring friends here, not the server's answer to a fresh sign-in.
  vi.spyOn(ada.dbService, "updateFriendsOnSocket").mockResolvedValue();
  await ada.transport.InitSocket();
  await died;
  // The flag may be set only after the last page. Were it already true here, the next start would
  // take the list for complete, and 20 of the 130 friends would stay missing.
  expect(ada.corvelService.get().syncFriends).toBeFalsy();

  const restarted = await ada.restart();
  await eventually(() => restarted.corvelService.get().syncFriends).toBe(true);
  const friends = await restarted.dbService.getMyAllFriends();
  // A friend without a secretKey doesn't count as complete. The order of the friends is left open,
  // and so is whether there are others besides these.
  expect(friends.filter((friend) => friend.secretKey).map((one) => one.userNumber)).toEqual(
    expect.arrayContaining(numbers),
  );
});

test("forged events change nothing, even if the server lets them through", async () => {
  const { ada, bob, chatId } = await chattingPair();
  const eve = await open("Eve");
  await startChat(eve, bob);
  const signoutProcess = vi.fn();
  const clearDeletedAccountData = vi.fn();
  Object.assign(bob.controlPorts, { signoutProcess, clearDeletedAccountData });
  const passedOn = vi.fn();
  bob.subscribeTo(bob.convoConfigChannel, passedOn);
  // Both queues must be empty before the snapshot. A genuine event that arrived later would change
  // Bob's data and look like the effect of a forged one.
  await eventually(() => [...waitingFor(bob), ...waitingFor(ada)]).toEqual([]);

  // The copy keeps the first snapshot from changing along with objects that the database may still
  // hold.
  const snapshot = async () =>
    structuredClone({
      chats: await bob.dbService.getAllConversations(),
      texts: await bob.dbService.getAllMessages(),
      keys: (await bob.dbService.getMyAllFriends()).map((friend) => friend.secretKey),
    });
  const before = await snapshot();
  const [from, to] = [eve.userNumber, bob.userNumber];
  const conversation = { chatId };
  const { processConversationListner, updateFriendUserConfig, processDeviceChanged } =
    bob.messagesService;

  // These go straight to Bob's handler, so it is his phone's own checks that must stop them. Eve
  // names a chat that she isn't in, or a sender is missing. Ada asks for a deletion that only
  // Bob's own account may order. The new chats are one between Bob and a third number and a group,
  // and the last entry is no object at all.
  for (const event of [
    { type: EConvoType.DELETEFOREVEYONE, from, to, conversation },
    { type: EConvoType.DELETEFOREVEYONE, to, conversation },
    { type: EConvoType.REVERSE_PIN_TRGIGGERED, from, to, conversation },
    { type: EConvoType.DELETE_FOR_ME, from: ada.userNumber, to, conversation },
    { type: EConvoType.CREATE, from, to, conversation: { chatId: createChatID(to, "555555555") } },
    { type: EConvoType.CREATE, from, to, conversation: { chatId: "group-1", isGroup: true } },
    { type: EConvoType.UPDATE_CHAT_LOCK, from, to, chatId, chatLockedFor: { [to]: true } },
    { type: EConvoType.DEVICE_CHANGED, from, to, udid: "elsewhere", isDeleteData: true },
    "nonsense",
  ]) {
    await processConversationListner(event);
  }
  // The first is addressed to Eve and not to Bob, the second would put Eve's key in the place of
  // Ada's, and the third doesn't say what the block status is.
  for (const event of [
    { type: "ACCOUNT_DELETED", from: ada.userNumber, to: from, data: {} },
    { type: "PuBLIC_KEY", from: ada.userNumber, to, data: { publicKey: eve.publicKey } },
    { type: "changeBlockStatus", from: ada.userNumber, to },
  ]) {
    await updateFriendUserConfig(event);
  }
  // Neither may sign Bob out: the first is meant for Eve's account, and the second names the very
  // device that receives it.
  await processDeviceChanged({ to: from, udid: "elsewhere", isDeleteData: true });
  await processDeviceChanged({ to, udid: bob.device.info.uniqueId, isDeleteData: true });

  expect(await snapshot()).toEqual(before);
  for (const effect of [signoutProcess, clearDeletedAccountData, passedOn]) {
    expect(effect).not.toHaveBeenCalled();
  }

  // The counterpart to the ignored ones, with Bob's account and another device's id. It wipes the
  // messages and signs out, which shows that the stubs and the snapshot would have noticed an
  // effect above.
  await processDeviceChanged({ to, udid: "elsewhere", isDeleteData: true });
  expect(await bob.dbService.getAllMessages()).toEqual([]);
  expect(signoutProcess).toHaveBeenCalledWith(true);
});

describe("friends", () => {
  async function toggleBlock(phone: Phone, friend: Phone, button: string) {
    // Not awaited yet, because it settles only after the question has been answered below.
    // Awaiting it here would block the test for good.
    const outcome = phone.messagesService.blockUser(friend);
    const question = () => phone.alertRequests.get().find(({ buttons }) => buttons.length === 2);
    const request = await vi.waitUntil(question, 15_000);
    phone.answerAlert(
      request,
      request.buttons.find(({ text }) => text === button),
    );
    return outcome;
  }

  test("a block counts once the server has accepted it, and reaches the other phone", async () => {
    const { ada, bob } = await chattingPair();
    expect(await toggleBlock(ada, bob, "Cancel")).toMatchObject({ status: "error" });
    await ada.goOffline();
    // Without a connection the server can't accept the block, so the call rejects and the friend's
    // record stays as it was. Marking the friend first would leave the phone claiming a block that
    // the server doesn't enforce.
    await expect(toggleBlock(ada, bob, "Block")).rejects.toThrow();
    expect(await friendOn(ada, bob)).toMatchObject({ isBlockedByMe: false });

    await ada.goOnline();
    expect(await toggleBlock(ada, bob, "Block")).toMatchObject({ status: "ok", data: true });
    expect(await friendOn(ada, bob)).toMatchObject({ isBlockedByMe: true });
    await eventually(() => friendOn(bob, ada)).toMatchObject({ isBlockedByFriend: true });

    await bob.goOffline();
    // The same call lifts an existing block, and `data` is the new state: true after blocking,
    // false now. Bob is offline, so the change has to wait for him on the server.
    expect(await toggleBlock(ada, bob, "Yes")).toMatchObject({ status: "ok", data: false });
    await bob.goOnline();
    await eventually(() => friendOn(bob, ada)).toMatchObject({ isBlockedByFriend: false });
    await eventually(() => waitingFor(bob)).toEqual([]);
  });

  test("a new name and permissions arrive, and an unusable key leaves the working one", async () => {
    const { ada, bob, chatId } = await chattingPair();
    // The version is there to prove that the message was handled. Once it has arrived, the
    // unchanged publicKey shows that the bad key was refused on its own, without the rest of the
    // message being thrown away.
    const content = JSON.stringify({ publicKey: "no key", appVersion: "9.9.9" });
    ada.emitControlMessage({ to: bob.userNumber, type: EMsgTypes.userPrivacy, content });
    await eventually(() => friendOn(bob, ada)).toMatchObject({
      appVersion: "9.9.9",
      publicKey: ada.publicKey,
    });

    const allowCalls = ECALLSTATES.DISABLED;
    // The new name lands in userAlias, while userName keeps "Ada", the name under which Bob knows
    // her.
    await ada.corvelService.set({ userName: "Countess", allowCalls, hideQuon: true });
    await ada.messagesService.emitUserDetail({ updatedBy: "chatPrivacyChanged" });
    await eventually(() => friendOn(bob, ada)).toMatchObject({
      userAlias: "Countess",
      userName: "Ada",
      allowCalls,
      hideQuon: true,
    });
    // A text that still gets through shows that the key which Bob kept is one that works.
    await say(ada, bob, "still me");
    await eventually(() => rowsOn(bob, chatId)).toContain("still me");
  });

  test("an update stays on the server until the friend has been fetched", async () => {
    const { ada, bob, chatId } = await chattingPair();
    // Emptied first, so that the update is the one thing that can still be waiting at the end.
    await eventually(() => waitingFor(bob)).toEqual([]);
    const lookUp = vi.spyOn(bob.apiService, "getUserReferral");
    // Only the first lookup fails. The phone must not confirm the update then, or the server would
    // delete it and the new name would be lost.
    lookUp.mockRejectedValueOnce(new Error("No connection"));
    server.store.contacts.befriend(ada.userNumber, bob.userNumber, "Bobby");
    ada.messagesService.friendUpdatedSocketEmit(chatId, bob.userNumber);
    await vi.waitUntil(() => lookUp.mock.calls.length > 0, 15_000);
    // Deletes go out together, so once this message's copy has gone the update's would have too.
    await say(ada, bob, "after");
    await eventually(() => waitingFor(bob).map(({ kind }) => kind)).toEqual([
      expect.stringContaining(EScoketEvents.UPDATE_USER_REAL_TIMEINFO),
    ]);

    // The update was still on the server, so it is delivered again after the restart. This time
    // the lookup succeeds, and only then does the queue become empty.
    const restarted = await bob.restart();
    await eventually(() => friendOn(restarted, ada)).toMatchObject({ whatsMyName: "Bobby" });
    await eventually(() => waitingFor(bob)).toEqual([]);
  });
});

describe("locks", () => {
  test("a screenshot locks its taker out, who can't lift that or the other's protection", async () => {
    const { ada, bob, chatId } = await chattingPair();
    const [a, b] = [ada.userNumber, bob.userNumber];
    await ada.messagesService.friendsOnSocketSync();
    await ada.dbService.saveBlockUponSsNumbers([b]);
    // Applied twice on purpose: the second time changes nothing, so Bob must get one notice and
    // not two.
    await ada.messagesService.applyBlockUponSsToConversation(chatId, b);
    await ada.messagesService.applyBlockUponSsToConversation(chatId, b);
    await eventually(() => rowsOn(bob, chatId, EMsgTypes.screenShotProtection)).toHaveLength(1);

    const shot = { to: a, text: "-", type: EMsgTypes.screenShot };
    await bob.messagesService.sendText(shot);
    // The first two maps are keyed by Ada, who set the protection, and the last by Bob, who is
    // shut out by it.
    const locked = {
      enableChatLock: { [a]: true },
      blockUponSsFor: { [a]: true },
      chatLockedFor: { [b]: true },
    };
    await eventually(() => chatOn(bob, chatId)).toMatchObject(locked);

    // Bob tries to switch off Ada's protection and to lift his own lock, and also switches on a
    // protection of his own. Only the last is his to decide, so enableChatLock gains his number
    // while Ada's entries and the lock on him stay. With messageNotAdded no row is stored for it.
    const content = JSON.stringify({
      enableChatLockObj: { [a]: false, [b]: true },
      blockUponSsForObj: { [a]: false },
      chatLockedForObj: { [b]: false },
      messageNotAdded: true,
    });
    bob.emitControlMessage({ to: a, type: EMsgTypes.chatLockOnSSMsg, content });
    bob.emitControlMessage({ to: a, type: EMsgTypes.ssUnblockRequest });
    await eventually(() => chatOn(ada, chatId)).toMatchObject({
      ...locked,
      enableChatLock: { [a]: true, [b]: true },
      ssUnblockRequestFor: { [b]: 1 },
    });
    expect(await rowsOn(ada, chatId, EMsgTypes.chatLockOnSSMsg)).toEqual([]);
    expect(await rowsOn(ada, chatId, EMsgTypes.screenShotProtection)).toHaveLength(1);
  });

  test("a request to be let back in counts once, however often it arrives", async () => {
    const { ada, bob, chatId } = await chattingPair();
    // A request is recognised by its time. The first one comes again even after the second, so
    // comparing with the latest alone wouldn't do: four deliveries must count as 2.
    const [first, second] = [bob.getUniqueMessageTime(), bob.getUniqueMessageTime()].map(String);
    for (const created of [first, first, second, first]) {
      await sendByHand(bob, ada, { type: EMsgTypes.ssUnblockRequest, created });
    }
    await say(bob, ada, "after");
    await eventually(() => rowsOn(ada, chatId)).toContain("after");
    expect((await chatOn(ada, chatId))?.ssUnblockRequestFor).toEqual({ [bob.userNumber]: 2 });
  });

  test("an offline lock is its sender's, and only its owner lifts it", async () => {
    const { ada, bob, chatId } = await chattingPair();
    const [a, b] = [ada.userNumber, bob.userNumber];
    const type = EMsgTypes.offlineLock;
    await ada.dbService.updateConversationOfflineLock(chatId, true, a);
    // Unreadable content leaves no row, which is why a single one is expected below. The valid
    // notice names Bob as the owner, but the lock is recorded as Ada's, since the sender counts
    // and not what the content claims.
    ada.emitControlMessage({ to: b, type, content: "{broken" });
    ada.emitControlMessage({ to: b, type, content: JSON.stringify({ isLocked: true, user: b }) });
    await eventually(() => rowsOn(bob, chatId, type)).toHaveLength(1);
    expect(await chatOn(bob, chatId)).toMatchObject({ offlineLocked: true, offlineLockedBy: a });

    // Bob passes himself off as Ada to lift her lock. The text sent behind it marks when the
    // attempt has been dealt with, and the lock must still be hers.
    bob.emitControlMessage({ to: a, type, content: JSON.stringify({ isLocked: false, user: a }) });
    await say(bob, ada, "after");
    await eventually(() => rowsOn(ada, chatId)).toContain("after");
    expect(await chatOn(ada, chatId)).toMatchObject({ offlineLocked: true, offlineLockedBy: a });
    // The broken notice must leave the queue as well, or it would be delivered again on each
    // connection.
    await eventually(() => waitingFor(bob)).toEqual([]);
  });
});

test("the partner's timer is taken over, and expired messages go with their files", async () => {
  const { ada, bob, chatId } = await chattingPair();
  // 3600 is taken over and leaves the one row that is expected. "never" isn't a number of seconds,
  // so it neither changes the timer nor leaves a row, yet it must still leave the queue.
  for (const bubbleDuration of [3600, "never"]) {
    const setting = ada.controlMessage({ type: EMsgTypes.bubbleMessageSetting, chatId });
    await ada.socketService.emitAndWait(EScoketEvents.chatConfig, {
      type: "create",
      from: ada.userNumber,
      to: bob.userNumber,
      conversationId: chatId,
      message: { ...setting, metaData: JSON.stringify(JSON.stringify({ bubbleDuration })) },
    });
  }
  await eventually(() => waitingFor(bob)).toEqual([]);
  expect(await chatOn(bob, chatId)).toMatchObject({ bubbleMessageTimer: 3600 });
  expect(await rowsOn(bob, chatId, EMsgTypes.bubbleMessageSetting)).toHaveLength(1);

  // Dated a second ahead, so the album is the newest message and would be the chat's preview. Its
  // deletion must therefore replace the preview too, which the last expectation checks.
  const created = String(Date.now() + 1000);
  const album = { conversationId: chatId, created, time: created, type: EMsgTypes.multiImages };
  const names = ["one.jpg", "two.jpg"];
  for (const name of names) await bob.device.files.write(bob.pathFinder(name), "picture");
  await bob.dbService.addMessage({ ...album, content: names, user: ada.userNumber });
  // The same key is passed twice, since a caller may list an expired message more than once.
  await bob.messagesService.clearExpiredBubbleMessagesForChat(chatId, [album, album]);

  expect(await rowsOn(bob, chatId, album.type)).toEqual([]);
  for (const name of names) expect(await bob.device.files.exists(bob.pathFinder(name))).toBe(false);
  expect(await rowsOn(bob, chatId)).toEqual(["hello"]);
  expect(bob.dbService.getLastMessageForChatInPreferences(chatId)?.type).not.toBe(album.type);
});

describe("a second device", () => {
  test("repeats the settings that it missed, in order, and the server forgets them", async () => {
    const { ada, bob, chatId } = await chattingPair();
    const tablet = await linkDevice(ada);
    // Both rows exist on the tablet alone and are there to be deleted: this call by the synced
    // call log, and the text after it by the removal of a resent message.
    const call = { conversationId: chatId, created: "17", time: "17", type: EMsgTypes.missedCall };
    await tablet.dbService.addMessage({ ...call, content: "{}", user: bob.userNumber });
    const resent = { ...call, created: "18", time: "18", type: EMsgTypes.text, content: "Again" };
    await tablet.dbService.addMessage({ ...resent, user: ada.userNumber, isMsgSent: true });
    await tablet.goOffline();

    const service = ada.messagesService;
    await service.emitSyncUserSettings({
      type: "removePrevResendMessage",
      chatId,
      messageId: "18",
    });
    const otherUser = bob.userNumber;
    const pin = { type: "pinConversation", chatId, isPinned: "true" };
    // The order matters here: the pins must be repeated as they were sent, so that "2" holds in
    // the end. The third names a chat that the tablet doesn't have, and it must not create one.
    await service.emitSyncUserSettings({ ...pin, chatPinTime: "1" });
    await service.emitSyncUserSettings({ ...pin, chatPinTime: "2" });
    await service.emitSyncUserSettings({ ...pin, chatId: "unknown", chatPinTime: "3" });
    await service.emitSyncUserSettings({ type: "syncQRCode", qrLink: "link", created: "9" });
    for (const type of ["favoriteConversation", "favoriteFriend"] as const) {
      await service.emitFavoriteChatSync({ chatId, otherUser, isFavorite: 1, type });
    }
    // Only 17 belongs to a row, which is stored under the text "17". The zero and the empty entry
    // must be passed over without stopping the rest.
    await service.emitCallLogsDeletedSync([0, "", 17]);
    await service.emitPurgeMessageSync("2592000");
    await service.emitSelfDestructSync("604800");
    await ada.corvelService.set({ allowVoiceNotes: ECALLSTATES.DISABLED, hideDS: false });
    await service.emitUserDetail();
    await service.justBlockUser(bob);
    const mute = { type: EConvoType.MUTE, chatId, muteFor: 480 };
    await ada.socketService.emitAndWait(EScoketEvents.convoConfig, mute);
    await tablet.goOnline();

    // An event leaves the queue once the tablet has dealt with it, so an empty queue also means
    // that the pin for the unknown chat didn't get stuck.
    await eventually(() => waitingFor(tablet)).toEqual([]);
    await eventually(() => friendOn(tablet, bob)).toMatchObject({
      isFavorite: true,
      isBlockedByMe: true,
    });
    expect(await tablet.dbService.getAllConversations()).toMatchObject([
      { chatId, chatPinTime: "2", isFavorite: true, isMuted: true, mutedDuration: 480 },
    ]);
    expect(await rowsOn(tablet, chatId, call.type)).toEqual([]);
    expect(await tablet.dbService.getMessagebyCreated(resent)).toBeNull();
    expect(tablet.corvelService.get()).toMatchObject({
      qrLink: "link",
      allowVoiceNotes: ECALLSTATES.DISABLED,
      hideDS: false,
    });
    const setting = (name: string) => tablet.prefService.getSetting(`${name}_${ada.userNumber}`);
    expect(setting("PURGE_MESSAGE_ID")).toBe("2592000");
    // The purge time is stored as it was sent, but this one becomes a moment. 604800 seconds are
    // 604,800,000 milliseconds from when the tablet handled it, and the bound leaves 80 minutes
    // for the time that has passed since.
    expect(Number(setting("SELF_DESTRUCTION_TIME"))).toBeGreaterThan(Date.now() + 600_000_000);
  });

  test("is wiped when the reverse PIN is entered on the first", async () => {
    const { ada, chatId } = await chattingPair();
    const tablet = await linkDevice(ada);
    // Checked beforehand, or the empty list further down would prove nothing.
    expect(await chatOn(tablet, chatId)).not.toBeNull();

    const message = ada.controlMessage({ type: EMsgTypes.reversePinTriggered });
    ada.socketService.emitSocketEvent(EScoketEvents.REVERSE_PIN_TRIGGERED, {
      friends: [],
      message,
    });
    await eventually(() => tablet.dbService.getAllConversations()).toEqual([]);
    expect(tablet.globalState.reversPinEnabled).toBe(true);
  });
});

describe("what the screens are told", () => {
  test("a banner opens its chat when tapped, and never shows during a call or behind the lock", async () => {
    const { ada, bob, chatId } = await chattingPair();
    // Resolving to true stands for a tap on the banner, which is what makes the chat open further
    // down.
    const showBanner = vi.fn(async () => true);
    const openQuickChat = vi.fn();
    const inCall = vi.fn();
    Object.assign(bob.controlPorts, { showBanner, openQuickChat });
    bob.subscribeTo(bob.EListners.inCallMessageNotification, inCall);
    const message = { conversationId: chatId, created: "1", time: "1", type: "text", content: "" };
    const friend = await friendOn(bob, ada);
    const announce = () => bob.messagesService.initInAppNotification(message, friend, { chatId });

    // Each state is reset before the next, so that each one has to hold the banner back by itself.
    // Of the three attempts, just one reaches the listener for messages during a call.
    for (const state of ["showedPinModal", "reversPinEnabled", "answerdCall"] as const) {
      bob.globalState[state] = true;
      announce();
      bob.globalState[state] = false;
    }
    expect(showBanner).not.toHaveBeenCalled();
    expect(inCall).toHaveBeenCalledOnce();

    announce();
    await eventually(() => openQuickChat).toHaveBeenCalledExactlyOnceWith(chatId, friend);
    // The chat is opened with the whole friend record, but the banner must not be given the
    // friend's secret key.
    expect(JSON.stringify(showBanner.mock.calls)).not.toContain(friend?.secretKey);
  });

  test("a tapped notification opens its chat only once the lock is lifted", async () => {
    const { ada, bob, chatId } = await chattingPair();
    const openQuickChat = vi.fn();
    Object.assign(bob.controlPorts, { openQuickChat });
    await bob.dbService.addConvoPushIdByConvoId(chatId, "CHAT_1");
    Object.assign(bob.globalState, { setPushId: "CHAT_1", showedPinModal: true });
    // While the lock is up, the tap has to be remembered and not used up, because the second check
    // relies on the same push id. Once the chat has opened, the id is cleared, so one tap can't
    // open it twice.
    await bob.messagesService.checkPushClicked();
    expect(openQuickChat).not.toHaveBeenCalled();

    bob.globalState.showedPinModal = false;
    await bob.messagesService.checkPushClicked();
    expect(openQuickChat).toHaveBeenCalledExactlyOnceWith(chatId, await friendOn(bob, ada));
    expect(bob.globalState.setPushId).toBeNull();
  });

  test("a call waits behind the lock until its caller hangs up", async () => {
    const bob = await open("Bob");
    const { processCall, handleCallEvents } = bob.messagesService;
    const rings = vi.fn();
    bob.subscribeTo(bob.incomingCallChannel, rings);
    const from = "111111111";
    const request = { from, data: { caller: { name: "Ada" }, isAudioCall: true, id: 7 } };

    bob.globalState.showedPinModal = true;
    await processCall(request);
    // A different number hangs up, which must not clear the waiting call. Only its own caller ends
    // it, and the id 7 is kept as text.
    handleCallEvents({ action: "callFinished", from: "222222222" });
    expect(bob.globalState.isIncomingCallData).toMatchObject({ friendId: from, id: "7" });
    handleCallEvents({ action: "callFinished", from });
    expect(bob.globalState.isIncomingCallData).toBeNull();

    bob.globalState.showedPinModal = false;
    // Without call data there is nothing to ring for, even with the lock lifted. The full request
    // after it rings once, with the same data that is kept in the shared state.
    await processCall({ from, data: {} });
    expect(rings).not.toHaveBeenCalled();
    await processCall(request);
    expect(rings).toHaveBeenCalledExactlyOnceWith(bob.globalState.isIncomingCallData);
  });
});
