/*
 * Runs several phones against one test server and checks that blocks, profile news and ended
 * friendships reach the other side, and a linked laptop too. A test acts on one phone and then
 * polls the other's database, or the queue of what the server still holds for it. Many tests cut
 * the line, make a request fail or restart the phone midway: the server's copy of an event may go
 * only once its work is done. Where nothing is supposed to change there is no result to poll for,
 * so those tests first let the phone catch up.
 */
import { allTold, caughtUp, eventually, say, sendByHand } from "@testing/phones/chatting";
import {
  chattingPair,
  friendOn,
  linkDevice,
  load,
  open,
  type Phone,
  rowsOn,
  server,
  waitingFor,
  withServer,
} from "@testing/phones/controlling";
import { openMessenger } from "@testing/phones/messenger";
import { expect, onTestFinished, test, vi } from "vitest";
import {
  ECALLSTATES,
  EConvoType,
  EFriendActionEventType,
  EMsgTypes,
  EScoketEvents,
} from "@/wire/enums";
import { ExpectedError } from "@/wire/expected";

withServer();

/**
 * Starts `blockUser` without awaiting it, because it can't end before its question is answered.
 * The stored state decides which question comes, so the button has to fit: "Block" for somebody
 * who isn't blocked, "Yes" to lift a block.
 */
async function toggleBlock(phone: Phone, friend: Phone, button: string) {
  const outcome = phone.messagesService.blockUser(friend);
  // Told apart by its two buttons; an alert with any other number is passed over.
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
  // Without a connection the server can't confirm, so `changeContact` rejects before it comes to
  // `store`, and the record still says that Bob isn't blocked.
  await expect(toggleBlock(ada, bob, "Block")).rejects.toThrow();
  expect(await friendOn(ada, bob)).toMatchObject({ isBlockedByMe: false });

  await ada.goOnline();
  expect(await toggleBlock(ada, bob, "Block")).toMatchObject({ status: "ok", data: true });
  expect(await friendOn(ada, bob)).toMatchObject({ isBlockedByMe: true });
  await eventually(() => friendOn(bob, ada)).toMatchObject({ isBlockedByFriend: true });

  // Bob is away when the block is lifted, so the news has to wait on the server and take effect on
  // his return.
  await bob.goOffline();
  expect(await toggleBlock(ada, bob, "Yes")).toMatchObject({ status: "ok", data: false });
  await bob.goOnline();
  await eventually(() => friendOn(bob, ada)).toMatchObject({ isBlockedByFriend: false });
  await eventually(() => waitingFor(bob)).toEqual([]);
});

test("whoever is blocked takes nothing away, though the server has forgotten that, but for what he had erased by then", async () => {
  const { ada, bob, chatId } = await chattingPair();
  // `upTo` is taken before "see you" is sent, so this erasure covers "hello" and nothing later.
  const erasure = {
    type: EConvoType.DELETEFOREVEYONE,
    conversation: { chatId },
    from: bob.userNumber,
    to: ada.userNumber,
    upTo: bob.getUniqueMessageTime(),
  };
  const { created } = await say(bob, ada, "see you");
  const said = () => rowsOn(ada, chatId);
  await eventually(said).toEqual(["hello", "see you"]);
  await ada.dbService.addCallLog({ id: "call", from: bob.userNumber, receiver: ada.userNumber });
  // Blocks without the question that `blockUser` asks.
  await ada.messagesService.justBlockUser(bob);
  // Clears the block in the server's own table. From then on the server passes on what Bob sends,
  // and only Ada's phone can hold it back.
  const forgetBlock = () => server.store.db.run("UPDATE contacts SET isBlocked = 0");

  const now = () => bob.getUniqueMessageTime();
  const wipe = { type: EMsgTypes.reversePinTriggered, created: String(now()) };
  const { askServer } = bob.socketService;
  const cut = JSON.stringify({ eventType: EFriendActionEventType.removed, isTerminate: true });
  const cutOff = { type: EMsgTypes.friendAction, chatId, content: cut };
  // Five ways to take something away: deleting one message, deleting the chat, erasing for
  // everyone up to now, the reverse pin, and ending the friendship for good.
  for (const takeAway of [
    () => sendByHand(bob, ada, { type: EMsgTypes.deleteMessages, content: [created] }),
    () => sendByHand(bob, ada, { type: EMsgTypes.conversationDeleted }),
    () => askServer(EScoketEvents.convoConfig, { ...erasure, upTo: now() }),
    () => askServer(EScoketEvents.REVERSE_PIN_TRIGGERED, { message: wipe }),
    () => askServer(EScoketEvents.FRIEND_ACTION_CHANGED, bob.controlMessage(cutOff)),
  ]) {
    // Repeated in each round, so that every attempt meets a server without the block, whatever the
    // round before has led to.
    forgetBlock();
    await takeAway();
    await caughtUp(server, ada);
    expect(await said()).toEqual(["hello", "see you"]);
    // The logged call has to outlast all five as well, above all the last, which ends the contact
    // for good.
    expect(await ada.dbService.getTerminatedUserCallLogIds(bob.userNumber)).toEqual(["call"]);
  }

  // The erasure from the start is dated before the block, so it still counts: "hello" goes, and
  // "see you", sent after `upTo`, stays.
  await ada.messagesService.processConversationListner(erasure);
  expect(await said()).toEqual(["see you"]);
});

test("a laptop that missed the end of a block loses what has been taken away since", async () => {
  const { ada, bob, chatId } = await chattingPair();
  const laptop = await linkDevice(ada);
  const { created } = await say(bob, ada, "see you");
  await eventually(() => rowsOn(laptop, chatId)).toContain("see you");
  await toggleBlock(ada, bob, "Block");
  // The laptop has to know of the block before it goes offline, or it would have nothing outdated
  // to judge by.
  await eventually(() => friendOn(laptop, bob)).toMatchObject({ isBlockedByMe: true });
  await laptop.goOffline();
  await toggleBlock(ada, bob, "Yes");
  // Sent after the block was lifted. The laptop still has Bob as blocked when it returns, and
  // would keep the message if it went by that.
  await sendByHand(bob, ada, { type: EMsgTypes.deleteMessages, content: [created] });
  await eventually(() => rowsOn(ada, chatId)).not.toContain("see you");

  await laptop.goOnline();
  await caughtUp(server, laptop);
  expect(await rowsOn(laptop, chatId)).not.toContain("see you");
});

test("a chat that is kept with a closed account changes on both devices, though neither knows its owner", async () => {
  const { ada, bob, chatId } = await chattingPair();
  for (const text of ["one", "two"]) await say(bob, ada, text);
  await eventually(() => rowsOn(ada, chatId)).toEqual(["hello", "one", "two"]);
  const rows = await ada.dbService.getMessagebyChatId(chatId);
  // A message is known by its `created`. The id comes in an array, as the erasing calls below take
  // a list.
  const idOf = (text: string) => [rows.find(({ content }) => content === text)?.created ?? ""];
  const laptop = await linkDevice(ada);
  // These messages came before the laptop was linked, so it is given copies of the rows.
  await laptop.dbService.addMessages(rows, { account: ada.userNumber });
  await laptop.goOffline();
  // Reaches the server while the laptop is away, and by the time it returns Bob's account is
  // closed.
  await say(bob, ada, "Nobody can read this on the laptop");
  await toggleBlock(ada, bob, "Block");
  await bob.apiService.deactivate();
  // Bob's contacts are deleted by hand next, which has to come after the server has delivered its
  // last farewell.
  await eventually(() => server.store.farewells.owed()).toEqual([]);
  // Both have the chat from a backup.
  for (const { dbService } of [ada, laptop]) await dbService.deleteFriendByNumber(bob.userNumber);

  const route = { account: ada.userNumber, chatId };
  await ada.eraseForEveryone(route, idOf("one"));
  await laptop.goOnline();
  // Erasing for everyone empties the text but leaves the row; erasing for oneself, as below,
  // removes the row.
  await eventually(() => rowsOn(laptop, chatId)).toEqual(["hello", "", "two"]);
  await laptop.eraseForMe(route, idOf("two"));
  await eventually(() => rowsOn(ada, chatId)).not.toContain("two");
  await caughtUp(server, laptop);
  // What remains is "hello" and the emptied row of "one". The message that the laptop couldn't
  // read has left no row.
  expect(await laptop.dbService.getMessagebyChatId(chatId)).toHaveLength(2);
});

test("what two people have changed during a block reaches both once it is lifted", async () => {
  const { ada, bob } = await chattingPair();
  await toggleBlock(ada, bob, "Block");
  // The two phones would report their new names, but the server passes nothing on.
  await ada.apiService.updateUser({ userName: "Countess" });
  await bob.apiService.updateUser({ userName: "Robert" });
  // The outcome already has the new name because `setBlocked` fetches the friend again once the
  // block is lifted, and returns that record instead of the one it had just stored.
  expect(await toggleBlock(ada, bob, "Yes")).toMatchObject({ user: { userAlias: "Robert" } });
  // Bob learns the name because lifting the block also tells his phone to fetch Ada anew.
  await eventually(() => friendOn(bob, ada)).toMatchObject({
    userAlias: "Countess",
    isBlockedByFriend: false,
  });
});

test("a new name and permissions arrive, and an unusable key leaves the working one", async () => {
  const { ada, bob, chatId } = await chattingPair();
  // Only the server's record gets the bad key; Ada's phone goes on with its own.
  server.store.accounts.setPublicKey(ada.userNumber, "no key");
  const allowCalls = ECALLSTATES.DISABLED;
  await ada.apiService.updateUser({ userName: "Countess", allowCalls, hideQuon: true });
  await ada.messagesService.emitUserDetail({ updatedBy: "chatPrivacyChanged" });
  // The new name goes into `userAlias`, while `userName` keeps what Bob has called her.
  await eventually(() => friendOn(bob, ada)).toMatchObject({
    userAlias: "Countess",
    userName: "Ada",
    allowCalls,
    hideQuon: true,
    publicKey: ada.publicKey,
  });
  // Bob could not read this if the unusable key had replaced the working one.
  await say(ada, bob, "still me");
  await eventually(() => rowsOn(bob, chatId)).toContain("still me");
});

test("news that comes late brings back nothing old, and speaks of no changed key", async () => {
  const { ada, bob, chatId } = await chattingPair();
  await bob.goOffline();
  // Both reports wait on the server for Bob, and by the time he gets them Ada's name and key have
  // changed again.
  await ada.messagesService.emitUserDetail();
  await ada.messagesService.emitUserActionChanged({
    userName: "Ada",
    imageUrl: "",
    thumbBase64: "",
  });
  await allTold(ada);
  const { publicKey } = await ada.cryptoService.getUserKeys();
  await ada.apiService.updateUser({ userName: "Countess", publicKey });

  // Lets Bob's requests through before he goes online in full, so that he fetches the new name and
  // key ahead of the older news.
  bob.line.restore();
  bob.device.setConnected(true);
  await bob.getChangedFriend(ada.userNumber);
  await bob.sendText({ to: ada.userNumber, text: "a new phone?" });
  const notices = () => rowsOn(bob, chatId, EMsgTypes.keyChanged);
  // The changed key has been noted once. The late news must not add a second notice, which is
  // checked again after `goOnline`.
  expect(await notices()).toHaveLength(1);
  await bob.goOnline();
  await caughtUp(server, bob);
  expect(await friendOn(bob, ada)).toMatchObject({ userAlias: "Countess", publicKey });
  expect(await notices()).toHaveLength(1);
});

test("an update stays on the server until the friend has been fetched", async () => {
  const { ada, bob, chatId } = await chattingPair();
  await eventually(() => waitingFor(bob)).toEqual([]);
  const lookUp = vi.spyOn(bob.apiService, "getUserReferral");
  // Fails every time, not just once, so no retry can succeed before the restart.
  lookUp.mockRejectedValue(new ExpectedError("No connection"));
  server.store.accounts.update(ada.userNumber, { userName: "Countess" });
  ada.messagesService.friendUpdatedSocketEmit(chatId, bob.userNumber);
  await vi.waitUntil(() => lookUp.mock.calls.length > 0, 15_000);
  // Deletes go out together, so once this message's copy has gone the update's would have too.
  await say(ada, bob, "after");
  // The message's copy has gone and only the update is left, so the failed fetch hasn't released
  // it.
  await eventually(() => waitingFor(bob).map(({ kind }) => kind)).toEqual([
    expect.stringContaining(EScoketEvents.UPDATE_USER_REAL_TIMEINFO),
  ]);

  // The failing mock stays behind with the old phone's `apiService`; the restarted phone gets real
  // answers and finds the update still waiting.
  const restarted = await bob.restart();
  await eventually(() => friendOn(restarted, ada)).toMatchObject({ userAlias: "Countess" });
  await eventually(() => waitingFor(bob)).toEqual([]);
});

test("what a notice has asked of the server is asked again, and then done with, while the connection stands", async () => {
  const { ada, bob, chatId } = await chattingPair();
  // Pairs the request that is made to fail with the notice that leads to it. The removal comes
  // last because it ends the friendship that the others need.
  const told: ["getUserReferral" | "removeFriend", () => unknown][] = [
    ["getUserReferral", () => ada.messagesService.friendUpdatedSocketEmit(chatId, bob.userNumber)],
    ["getUserReferral", () => ada.messagesService.emitUserDetail()],
    [
      "removeFriend",
      () => ada.messagesService.addConversationDeleteMessage(chatId, bob.userNumber, true),
    ],
  ];
  for (const [question, tell] of told) {
    // Starts each round with an empty queue, so that a late request from the round before isn't
    // counted in this one.
    await eventually(() => waitingFor(bob)).toEqual([]);
    const asked = vi.spyOn(bob.apiService, question);
    // Only the first request fails; the next reaches the server.
    asked.mockRejectedValueOnce(new ExpectedError("The line had died"));
    await tell();
    await vi.waitUntil(() => asked.mock.calls.length > 0, 15_000);
    await eventually(() => waitingFor(bob)).toEqual([]);
    // One failure and one success. A third call would mean that the notice was handled again after
    // it was done.
    expect(asked).toHaveBeenCalledTimes(2);
    asked.mockRestore();
  }
  expect(await friendOn(bob, ada)).toMatchObject({ isInMyContacts: false });
});

test("news that comes again before its turn isn't done with until the friend has been fetched", async () => {
  const { ada, bob } = await chattingPair();
  const lookUp = vi.spyOn(bob.apiService, "getUserReferral");
  lookUp.mockRejectedValue(new ExpectedError("No connection"));
  const news = { type: "PROFILE_IMAGE", from: ada.userNumber, to: bob.userNumber, data: {} };
  // Started together, so the later two arrive while the first is still being dealt with.
  const told = [news, news, news].map(bob.messagesService.updateFriendUserConfig);
  const outcomes = await Promise.allSettled(told);
  lookUp.mockRestore();
  // Each has to reject. If a repeated one resolved early, its copy would be released though nobody
  // had been fetched.
  expect(outcomes.map(({ status }) => status)).toEqual(["rejected", "rejected", "rejected"]);
});

test("a friendship that a friend has ended is over though the line dies, and holds up nobody", async () => {
  const { ada, bob, chatId } = await chattingPair();
  const removal = vi.spyOn(bob.apiService, "removeFriend");
  // This request never settles, as when a line dies without an error. Only the first call is
  // affected.
  removal.mockReturnValueOnce(new Promise(() => {}));
  await ada.messagesService.addConversationDeleteMessage(chatId, bob.userNumber, true);
  await eventually(() => removal.mock.calls).toHaveLength(1);

  // Reconnecting has to get past the request that still hangs: the removal is asked again, and the
  // queue empties.
  await bob.goOffline();
  await bob.goOnline();
  await eventually(() => friendOn(bob, ada)).toMatchObject({ isInMyContacts: false });
  await eventually(() => waitingFor(bob)).toEqual([]);
});

test("a friendship that a friend has ended is over though he signs out just then", async () => {
  const { ada, bob, chatId } = await chattingPair();
  // Taken before the spy is set, so that the mock can still do the real erasing.
  const { eraseChatUpTo } = bob.dbService;
  const erasing = vi.spyOn(bob.dbService, "eraseChatUpTo");
  erasing.mockImplementationOnce(async (...erasure) => {
    const outcome = await eraseChatUpTo(...erasure);
    // Signs Bob out between erasing the chat and whatever follows, so the rest of the work finds
    // no account.
    bob.globalState.currentUser = null;
    return outcome;
  });
  await ada.messagesService.addConversationDeleteMessage(chatId, bob.userNumber, true);
  await eventually(() => erasing.mock.calls).toHaveLength(1);
  // The interrupted work has to come to its end first, or the restart could cut it off at some
  // other point.
  await bob.messagesService.earlierTurnsEnded();

  // The restarted phone can only learn of the ending from the server, so the copy must have
  // outlasted the sign-out.
  const restarted = await bob.restart();
  await eventually(() => friendOn(restarted, ada)).toMatchObject({ isInMyContacts: false });
  await eventually(() => waitingFor(bob)).toEqual([]);
});

test("a friend who has ended the friendship is no contact, though an older answer says so", async () => {
  const { ada, bob, chatId } = await chattingPair();
  const { getUserReferral } = bob.apiService;
  const removal = vi.spyOn(bob.apiService, "removeFriend");
  const lookUp = vi.spyOn(bob.apiService, "getUserReferral");
  // Gets the real answer while Ada is still a contact, and holds it back until the removal has
  // gone through. By then it is out of date.
  lookUp.mockImplementationOnce(async (number) => {
    const reply = await getUserReferral(number);
    await eventually(() => removal.mock.settledResults).toMatchObject([{ type: "fulfilled" }]);
    return reply;
  });
  // As ending a friendship does.
  ada.messagesService.friendUpdatedSocketEmit(chatId, bob.userNumber);
  // The lookup must have begun before Ada ends the friendship, or its answer wouldn't be the older
  // one.
  await eventually(() => lookUp.mock.calls).toHaveLength(1);
  await ada.messagesService.addConversationDeleteMessage(chatId, bob.userNumber, true);
  await eventually(() => friendOn(bob, ada)).toMatchObject({ isInMyContacts: false });
});

test("who tells of changes without end has the server asked only for the last", async () => {
  const { ada, bob, chatId } = await chattingPair();
  await eventually(() => waitingFor(bob)).toEqual([]);
  const tell = () => ada.messagesService.friendUpdatedSocketEmit(chatId, bob.userNumber);
  const ask = bob.apiService.getUserReferral;
  let answer = () => {};
  const isAnswered = new Promise<void>((resolve) => {
    answer = resolve;
  });
  const lookUp = vi.spyOn(bob.apiService, "getUserReferral");
  // The first lookup hangs until `answer` is called; later ones go straight to the server.
  lookUp.mockImplementationOnce((number) => isAnswered.then(() => ask(number)));
  tell();
  await vi.waitUntil(() => lookUp.mock.calls.length > 0, 15_000);
  // Nine more notices come while the first lookup is still open.
  for (let told = 0; told < 9; told++) tell();
  // Sent after the nine, so its arrival suggests that they have arrived too. It also shows that
  // the open lookup doesn't hold up the chat.
  await say(ada, bob, "after");
  await eventually(() => rowsOn(bob, chatId)).toContain("after");
  answer();
  await eventually(() => waitingFor(bob)).toEqual([]);
  // Ten notices, two lookups: one for the first, and one for the nine that came during it.
  expect(lookUp).toHaveBeenCalledTimes(2);
});

test("the contact list isn't made anew for each of the many who tell of themselves", async () => {
  const bob = await open("Bob");
  const numbers = Array.from({ length: 20 }, (_, index) => String(710_000_000 + index));
  for (const number of numbers) {
    server.store.accounts.create(number, bob.publicKey, { userName: "Friend" });
    server.store.contacts.befriend(bob.userNumber, number, "Friend");
  }
  // Fetched ahead, or the line would say how fast they come.
  const replies = await Promise.all(
    numbers.map((number) => bob.apiService.getUserReferral(number)),
  );
  const lookUp = vi.spyOn(bob.apiService, "getUserReferral");
  // Queued in the order of `numbers`, one reply for each lookup.
  for (const reply of replies) lookUp.mockResolvedValueOnce(reply);

  const lists = new Set<unknown>();
  const shown = () => bob.appStore.getState().contactsList;
  // A set keeps each list object once, so store changes that leave the contact list as it was
  // don't count.
  onTestFinished(bob.appStore.subscribe(() => lists.add(shown())));
  const told = numbers.map((from) =>
    bob.messagesService.updateFriendUserConfig({
      type: "PROFILE_IMAGE",
      from,
      to: bob.userNumber,
      data: {},
    }),
  );
  await Promise.all(told);
  await eventually(() => shown().map(({ userNumber }) => userNumber)).toEqual(numbers);
  // A new list for each friend would make 20.
  expect(lists.size).toBeLessThan(10);
});

test("a friend list that is cut off midway is complete after the restart", async () => {
  // Not connected yet, so that all 130 friends are on the server before the list is first fetched.
  const ada = await openMessenger(server, "Ada", { load, connect: false });
  const numbers = Array.from({ length: 130 }, (_, index) => String(700_000_000 + index));
  for (const number of numbers) {
    server.store.accounts.create(number, ada.publicKey, { userName: "Friend" });
    server.store.contacts.befriend(ada.userNumber, number, "Friend");
  }

  // The app dies while it stores the second page.
  const { storeFriendAnswer } = ada.dbService;
  const died = new Promise<void>((die) => {
    let stored = 0;
    // The first 110 friends are stored for real. The 111th call reports the death and never
    // settles, so the sync stands still there as if the app had gone.
    vi.spyOn(ada.dbService, "storeFriendAnswer").mockImplementation((...friend) =>
      ++stored <= 110 ? storeFriendAnswer(...friend) : new Promise(() => die()),
    );
  });
  await ada.transport.InitSocket();
  await died;
  // The mark for a complete list must not be set yet, or the restart would have no reason to fetch
  // the rest.
  expect(ada.corvelService.get().syncFriends).toBeFalsy();

  const restarted = await ada.restart();
  await eventually(() => restarted.corvelService.get().syncFriends).toBe(true);
  const friends = await restarted.dbService.getMyAllFriends();
  // Friends without a secret are left out of the comparison, so one that was only half stored
  // would show up as missing.
  expect(friends.filter((friend) => friend.secretKey).map((one) => one.userNumber)).toEqual(
    expect.arrayContaining(numbers),
  );
});
