/*
 * Plays whole phones against a test server to check how a connection's chat list is merged with
 * what a phone has stored. Most tests follow one path: take a phone offline, change the server's
 * store, the phone's database or both, go online again, and compare the stored chat with what
 * should have won. Each test opens its own phones, while the server's store is also written
 * directly to stand for what other devices or strangers did. Merging goes on in the background, so
 * results are read after `conversationsMerged()` or polled with `eventually`. The last two tests
 * call the fetch of a single chat and the merge of a group directly.
 */
import { chatOf, eventually, goOnlineUnmerged, say, sendByHand } from "@testing/phones/chatting";
import {
  chatOn,
  chattingPair,
  load,
  open,
  rowsOn,
  server,
  waitingFor,
  withServer,
} from "@testing/phones/controlling";
import { befriend, openMessenger } from "@testing/phones/messenger";
import { describe, expect, test, vi } from "vitest";
import { DATABASE_FILE } from "@/db/engine/files";
import { createChatID } from "@/wire/chatId";
import { ECALLSTATES, EConvoType, EMsgTypes, EScoketEvents } from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";

withServer();

describe("the lists of a new connection", () => {
  test("bring what changed while the phone was away, and spare what is the phone's own", async () => {
    const { ada, bob, chatId } = await chattingPair();
    // The time lies a minute ahead of now, so it can't be mistaken for the time of a message sent
    // in this test.
    const own = { isFavorite: true, chatPinTime: "5", updated: String(Date.now() + 60_000) };
    await bob.dbService.updateConversationsbyId(chatId, own);
    await sendByHand(bob, ada, { type: EMsgTypes.screenShot, content: "-" });
    await bob.goOffline();
    // Bob's phone holds Ada's number as locked, and the data that Ada sends below holds Bob's. The
    // merged chat must have both, so neither side's entry may push out the other's.
    await bob.dbService.updateConversationChatLockOnSS(chatId, {
      chatLockedForObj: { [ada.userNumber]: true },
    });

    const to = bob.userNumber;
    ada.messagesService.emitBubbleMessageTimerEvent({ chatId, bubbleMessageTimer: 30 }, bob);
    ada.messagesService.emitOfflineLockEvent({ chatId }, to, true);
    const locks = { chatId, to, chatLockedForObj: { [to]: true } };
    // Waits for the callback, or Bob could connect and be given the list before the lock has got
    // to the server.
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

  test("leave a chat in its place once its newest message has gone", async () => {
    const { ada, bob, chatId } = await chattingPair();
    // Read while "hello" is still the newest message. The time of "oops" must not come back with
    // the server's list once that message is gone here.
    const before = (await chatOn(bob, chatId))?.updated;
    const slip = await say(ada, bob, "oops");
    // The message has to be stored first, or the deletion below would find nothing and the text
    // could still arrive after it.
    await eventually(() => rowsOn(bob, chatId)).toEqual(["hello", "oops"]);
    await bob.dbService.deleteMessagebyCreated(slip);
    await bob.dbService.setLastMessageOnMessageDelete(chatId);
    await bob.goOffline();
    await bob.goOnline();
    await bob.transport.conversationsMerged();
    expect(await chatOn(bob, chatId)).toMatchObject({ updated: before });
  });

  test("a chat that was opened meanwhile is protected as any other, and its friend told once", async () => {
    const [ada, bob] = [await open("Ada"), await open("Bob")];
    await befriend(ada, bob);
    const [a, b] = [ada.userNumber, bob.userNumber];
    await bob.messagesService.friendsOnSocketSync();
    await bob.dbService.saveBlockUponSsNumbers([a]);
    await bob.apiService.updateBlockUponSS({ BlockUponScreenshot: true, FriendIds: a });
    // Bob sets the protection for Ada and then leaves, so that her first message opens the chat
    // while none of his devices can answer for it.
    await bob.goOffline();
    const chatId = chatOf(ada, bob);
    await say(ada, bob, "are you there?");
    await bob.goOnline();

    // Both phones must come to the same state: true under Bob's number, who has the protection on,
    // and false under Ada's, who hasn't.
    const locks = { enableChatLock: { [a]: false, [b]: true }, blockUponSsFor: { [b]: true } };
    for (const phone of [ada, bob]) {
      await eventually(() => chatOn(phone, chatId)).toMatchObject(locks);
    }
    // Ada's queue must be empty here, so that whatever is found in it later was caused by the
    // second round of connections.
    await eventually(() => waitingFor(ada)).toEqual([]);

    // With Ada offline, anything sent to her stays in the queue, where it can be looked at.
    await ada.goOffline();
    await bob.goOffline();
    await bob.goOnline();
    // The tablet starts without the chat, so to it the chat counts as missed. What keeps
    // `protectMissedChat` from telling Ada again is Bob's own number in the `enableChatLock` that
    // the server gives.
    const tablet = await bob.openSecondDevice();
    expect(await chatOn(tablet, chatId)).toMatchObject(locks);
    // The question follows the merge, so that what the merge may have sent has had its turn before
    // the queue is read.
    for (const { transport, socketService } of [bob, tablet]) {
      await transport.conversationsMerged();
      await socketService.askServer("UPDATE_SENT_STATUS");
    }
    // Bob may have had her text once more, and report that.
    const told = waitingFor(ada).filter(({ kind }) => !kind.includes("delivery"));
    expect(told).toEqual([]);
  });

  test("bring a new phone its chats without waiting for each stranger in turn", async () => {
    // Stays unconnected until `InitSocket` below, because the spy must be in place before the
    // first stranger is looked up.
    const ada = await openMessenger(server, "Ada", { load, connect: false });
    const { accounts, conversations } = server.store;
    const strangers = Array.from({ length: 20 }, (_, index) => String(800_000_000 + index));
    for (const number of strangers) {
      accounts.create(number, ada.publicKey, { userName: "Stranger" });
      conversations.open(ada.userNumber, number);
    }
    const { getUserReferral } = ada.apiService;
    const asked: string[] = [];
    let ahead = 0;
    let letGo = () => {};
    const threeAsked = new Promise<void>((resolve) => {
      letGo = resolve;
    });
    vi.spyOn(ada.apiService, "getUserReferral").mockImplementation(async (number) => {
      asked.push(number);
      const chatId = createChatID(ada.userNumber, number);
      // Counts the place in the server's list, as `meetAhead` does. With no list yet the place is
      // 0, and the question isn't held back.
      const place = ada.globalState.chatIdsFromServer?.indexOf(chatId) ?? 0;
      // The first of the later ones learn nothing before the third has been asked for.
      if (place >= strangers.length / 2) {
        // Questions for places 10 to 19 are held until three of them have been asked. If chats are
        // merged singly, merging places 5, 6 and 7 asks ahead for 10, 11 and 12, and the third
        // lets all go. Were partners fetched strictly in turn, the question for place 10 would
        // wait for ever.
        if (++ahead === 3) letGo();
        await threeAsked;
      }
      return getUserReferral(number);
    });
    await ada.transport.InitSocket();
    await eventually(() => ada.dbService.getConversations()).toHaveLength(strangers.length);
    // Comparing the whole list also catches repeats: a partner fetched ahead must not be asked for
    // again when its own chat is merged.
    expect(asked.toSorted()).toEqual(strangers);
  });

  test("are waited for as soon as the connection stands", async () => {
    const { ada, bob, chatId } = await chattingPair();
    await bob.goOffline();
    ada.messagesService.emitBubbleMessageTimerEvent({ chatId, bubbleMessageTimer: 30 }, bob);
    // Waits for an answer from the server, so that the timer event sent just before has its turn
    // ahead of Bob's connection.
    await ada.socketService.askServer("UPDATE_SENT_STATUS");
    // Subscribed before going online, or the event could be missed. `conversationsMerged()` is
    // called inside the listener, at the first moment a screen could do so, and must already wait
    // for this connection's list instead of resolving at once.
    const merged = new Promise((resolve) => {
      bob.subscribeTo(bob.EListners.socketConnectionSuccessListner, () =>
        resolve(bob.transport.conversationsMerged().then(() => chatOn(bob, chatId))),
      );
    });
    await bob.goOnline();
    expect(await merged).toMatchObject({ bubbleMessageTimer: 30 });
  });

  test("undo what only this phone has changed, though the server needn't repeat the chat", async () => {
    const { bob, chatId } = await chattingPair();
    const reconnect = async () => {
      await bob.goOffline();
      // Written to the phone's database alone; the server still has 0, which must win.
      await bob.dbService.updateConversationsbyId(chatId, { bubbleMessageTimer: 77 });
      await bob.goOnline();
      await bob.transport.conversationsMerged();
      expect(await chatOn(bob, chatId)).toMatchObject({ bubbleMessageTimer: 0 });
    };
    await reconnect();
    // The second round is the harder one. The server's entry is the same as in the first, so the
    // repair has to work even if the entry isn't sent again.
    await reconnect();
  });

  test("leave alone what is set meanwhile, also in a chat that a screenshot has locked", async () => {
    const { bob, chatId } = await chattingPair();
    await bob.goOffline();
    const chatLockedForObj = { [bob.userNumber]: true };
    await bob.dbService.updateConversationChatLockOnSS(chatId, { chatLockedForObj });
    const { getPendingMessagesByGroupId } = bob.dbService;
    const asking = vi.spyOn(bob.dbService, "getPendingMessagesByGroupId");
    // Sets the timer to 30 from within a database call made during the connection, which places
    // the change in the middle of the work. The server's list still says otherwise, having been
    // made before. Only the first call does this; later ones go straight to the real method.
    asking.mockImplementationOnce(async (id) => {
      await bob.dbService.updateConversationBubbleSetting(chatId, 30);
      return getPendingMessagesByGroupId(id);
    });
    await bob.goOnline();
    await bob.transport.conversationsMerged();
    // If the call were never made, the timer wouldn't be set at all, and this tells that case
    // apart from a merge that overwrote it.
    expect(asking).toHaveBeenCalled();
    expect(await chatOn(bob, chatId)).toMatchObject({ bubbleMessageTimer: 30 });
  });

  test("end a mute that has run out, though nothing else changed", async () => {
    const { bob, chatId } = await chattingPair();
    const mute = { type: EConvoType.MUTE, chatId, muteFor: 60 };
    await bob.socketService.emitAndWait(EScoketEvents.convoConfig, mute);
    const twoHoursAgo = Date.now() - 2 * 3_600_000;
    // The server and the phone are given the same start, two hours back, and the same duration of
    // 60. The two sides then don't differ, and only the passing of time can end the mute.
    const since = { mutedAt: twoHoursAgo, muteChosenAt: twoHoursAgo };
    server.store.conversations.updateMember(chatId, bob.userNumber, since);
    const muted = { isMuted: true, mutedAt: String(twoHoursAgo), mutedDuration: 60 };
    await bob.dbService.updateConversationMuteStatus(chatId, muted);

    await bob.goOffline();
    await bob.goOnline();
    await eventually(() => chatOn(bob, chatId)).toMatchObject({ isMuted: false, mutedAt: "" });
    // The end of the mute must reach the server too, where an absent start is null, while the
    // phone stores an empty string.
    const onServer = async () => server.store.conversations.member(chatId, bob.userNumber);
    await eventually(onServer).toMatchObject({ mutedAt: null });
  });

  test("keep a request that was accepted elsewhere, and drop one that is gone", async () => {
    const bob = await open("Bob");
    // Has to be set before the strangers write, so that their chats arrive as requests.
    server.store.accounts.update(bob.userNumber, { allowMessages: ECALLSTATES.ALLOW_CONTACT_REQ });
    const ada = await open("Ada");
    const eve = await open("Eve");
    for (const stranger of [ada, eve]) {
      await say(stranger, bob, "may I?");
      await eventually(() => rowsOn(bob, chatOf(stranger, bob))).toEqual(["may I?"]);
      expect(await chatOn(bob, chatOf(stranger, bob))).toMatchObject({ isSpam: true });
    }

    await bob.goOffline();
    const { conversations } = server.store;
    conversations.updateMember(chatOf(ada, bob), bob.userNumber, { isSpam: false });
    conversations.updateMember(chatOf(eve, bob), bob.userNumber, { isDeleted: true });
    await bob.goOnline();

    await eventually(() => chatOn(bob, chatOf(eve, bob))).toBeNull();
    expect(await chatOn(bob, chatOf(ada, bob))).toMatchObject({ isSpam: false });
    // Accepting elsewhere changes only the flag; the message that came with the request must
    // survive.
    expect(await rowsOn(bob, chatOf(ada, bob))).toEqual(["may I?"]);
  });

  test("only name most of what strangers have begun, and the phone asks for what has changed there", async () => {
    const bob = await open("Bob");
    const { accounts, conversations } = server.store;
    const asking = vi.spyOn(bob.apiService, "getSignleConversations");
    let count = 0;
    const begin = (isSpam: boolean) => {
      const stranger = String(810_000_000 + count++);
      accounts.create(stranger, bob.publicKey, { userName: "Stranger" });
      const chatId = conversations.open(stranger, bob.userNumber);
      conversations.updateMember(chatId, bob.userNumber, { isSpam });
      return chatId;
    };
    const idsOf = (chats: { chatId: string }[] | null) => (chats ?? []).map(({ chatId }) => chatId);
    const shown = async () => {
      const { getConversations, getDeleteSpamChatIds } = bob.dbService;
      const lists = [await getConversations(), await getDeleteSpamChatIds([])];
      // Sorted because the database may return another order. The strangers' numbers rise with
      // `count`, so the expected lists can stay in the order of creation.
      return lists.map((chats) => idsOf(chats).sort());
    };

    await bob.goOffline();
    const chats = Array.from({ length: 15 }, () => begin(false));
    const requests = Array.from({ length: 15 }, () => begin(true));
    // The empty defaults only satisfy the type checker; there are 15 requests, which leaves 13 in
    // `waiting`.
    const [accepted = "", declined = "", ...waiting] = requests;
    await bob.goOnline();
    await eventually(shown).toEqual([chats, requests]);
    // All but the newest five.
    expect(asking).toHaveBeenCalledTimes(25);
    asking.mockClear();

    await bob.goOffline();
    const news = Array.from({ length: 7 }, () => begin(true));
    conversations.updateMember(accepted, bob.userNumber, { isSpam: false });
    conversations.updateMember(declined, bob.userNumber, { isDeleted: true });
    await bob.goOnline();
    await eventually(shown).toEqual([
      [...chats, accepted],
      [...waiting, ...news],
    ]);
    const asked = asking.mock.calls.flat().sort();
    // Of the seven new requests the newest five come in full, which leaves two to ask for, and the
    // accepted one has changed. The 13 waiting requests and the 15 chats are as they were and cost
    // no question, nor does the declined one.
    expect(asked).toEqual([accepted, ...news.slice(0, 2)]);

    // A list that is full leaves out the oldest, at each connection.
    const questions = vi.spyOn(bob.socketService, "askServer");
    await bob.messagesService.processSpamRequests([]);
    // An empty list must neither drop the 20 requests held here nor make the phone ask about them
    // one by one.
    expect(questions.mock.calls.length).toBeLessThan(waiting.length);
    expect((await shown())[1]).toEqual([...waiting, ...news]);
  });

  test("change a chat although the app was killed before, and it is only named by then", async () => {
    const bob = await open("Bob");
    const { accounts, conversations } = server.store;
    const begin = (index: number) => {
      const stranger = String(850_000_000 + index);
      accounts.create(stranger, bob.publicKey, { userName: "Stranger" });
      return conversations.open(stranger, bob.userNumber);
    };
    await bob.goOffline();
    const chatId = begin(0);
    conversations.updateMember(chatId, bob.userNumber, { isSpam: true });
    await bob.goOnline();
    await eventually(() => chatOn(bob, chatId)).toMatchObject({ isSpam: true });

    await bob.goOffline();
    conversations.updateMember(chatId, bob.userNumber, { isSpam: false });
    // The phone receives the changed entry but is closed before merging it. What it has kept of
    // the entry must not be taken as proof that the stored chat is up to date.
    await goOnlineUnmerged(bob);
    await bob.goOffline();
    const restarted = await bob.restart();
    // Five newer chats push this one out of the newest five, so the server's list now only names
    // it.
    for (let index = 1; index <= 5; index++) begin(index);
    await restarted.goOnline();
    await eventually(() => chatOn(restarted, chatId)).toMatchObject({ isSpam: false });
  });

  test("bring back what a phone has lost with its database", async () => {
    const withDatabase = async () => ({
      ...(await load()),
      ...(await import("@/db/engine/connection")),
      ...(await import("@/db/engine/copies")),
    });
    const bob = await openMessenger(server, "Bob", { load: withDatabase });
    // The copy is made while there are no chats, so a database restored from it has none of the
    // eight below.
    await bob.writeRotatingCopy(await bob.getDB());
    await bob.goOffline();
    const chats = Array.from({ length: 8 }, (_, index) => {
      const stranger = String(830_000_000 + index);
      server.store.accounts.create(stranger, bob.publicKey, { userName: "Stranger" });
      return server.store.conversations.open(stranger, bob.userNumber);
    });
    await bob.goOnline();
    await eventually(() => bob.dbService.getConversations()).toHaveLength(chats.length);

    await bob.goOffline();
    // The settings outlive the database, and with them what `prefs.serverEntry` holds about each
    // chat. The phone then knows marks of chats that it no longer stores, and must ask for these
    // although the marks are unchanged.
    await bob.device.settings.flush();
    await bob.closeDB();
    await bob.device.database.remove(DATABASE_FILE);
    const restarted = await bob.restart();
    await restarted.goOnline();
    await eventually(() => restarted.dbService.getConversations()).toHaveLength(chats.length);
  });

  test("a request is listed with its words, though the answer about it was lost", async () => {
    const bob = await open("Bob");
    const ada = await open("Ada");
    const { accounts, conversations } = server.store;
    accounts.update(bob.userNumber, { allowMessages: ECALLSTATES.ALLOW_CONTACT_REQ });
    await bob.goOffline();
    await say(ada, bob, "may I?");
    await eventually(async () => waitingFor(bob)).not.toEqual([]);
    // Five newer chats leave Ada's request merely named, so the phone has to ask for it, and that
    // question is the one that fails below.
    for (let index = 0; index < 5; index++) {
      const stranger = String(820_000_000 + index);
      accounts.create(stranger, bob.publicKey, { userName: "Stranger" });
      conversations.open(stranger, bob.userNumber);
    }
    const asking = vi.spyOn(bob.apiService, "getSignleConversations");
    // Only the first question fails. The request must still be listed through a later one, such as
    // that of `listWritten` once the message is stored.
    asking.mockRejectedValueOnce(new ExpectedError("The line was lost"));
    await bob.goOnline();
    await eventually(() => chatOn(bob, chatOf(ada, bob))).toMatchObject({ isSpam: true });
    expect(await rowsOn(bob, chatOf(ada, bob))).toEqual(["may I?"]);
  });

  test("an erasure that was missed spares what was written after it", async () => {
    const { ada, bob, chatId } = await chattingPair();
    await bob.goOffline();
    await ada.messagesService.deleteChatForEveryOne(bob);
    // Written after the erasure, so both wait for Bob together. The erasure may take "hello" but
    // not this text.
    await say(ada, bob, "let's start again");
    await bob.goOnline();

    await eventually(() => rowsOn(bob, chatId)).toEqual(["let's start again"]);
    // The chat is looked at only when nothing waits any more, so that an erasure handled late
    // would still be noticed.
    await eventually(() => waitingFor(bob)).toEqual([]);
    expect(await chatOn(bob, chatId)).not.toBeNull();
  });
});

test("what is set in a chat while it is fetched outlasts the answer, but for its push id", async () => {
  const { ada, chatId } = await chattingPair();
  // The friend began it at the same moment, and the server took his.
  const pushId = "CHAT_his";
  server.store.conversations.setPushId(chatId, pushId);
  const lock = { offlineLocked: true, offlineLockedBy: ada.userNumber };
  const byAda = { [ada.userNumber]: true };
  const { getSignleConversations } = ada.apiService;
  vi.spyOn(ada.apiService, "getSignleConversations").mockImplementationOnce(async (id) => {
    // The answer is taken before the two local writes, so it is already out of date when
    // `storeChat` gets it. For a chat established here only `pushId` is taken from it, and the
    // locks stay.
    const answer = await getSignleConversations(id);
    await ada.dbService.updateConversationsbyId(chatId, lock);
    await ada.dbService.updateConversationChatLockOnSS(chatId, { enableChatLockObj: byAda });
    return answer;
  });
  await ada.messagesService.getAndAddConversation(chatId);
  expect(await chatOn(ada, chatId)).toMatchObject({ ...lock, enableChatLock: byAda, pushId });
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
  // A later time alone changes nothing: `updated` stays "1000".
  await processGroupInit({ ...entry, lastUpdate: 2000 });
  // The member list can't be parsed, so the whole entry is passed over, including its readable new
  // name.
  await processGroupInit({ ...entry, groupName: "Broken", users: "[" });
  const stored = { isGroup: true, admin: ["222222222"], groupName: "Walkers", updated: "1000" };
  expect(await ada.dbService.getAllGroups()).toMatchObject([stored]);

  // Now the name differs and is taken over, while `updated` still keeps its first value.
  await processGroupInit({ ...entry, groupName: "Runners", lastUpdate: 3000 });
  expect(await ada.dbService.getAllGroups()).toMatchObject([{ ...stored, groupName: "Runners" }]);
});
