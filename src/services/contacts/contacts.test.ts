/*
 * Plays out adding, renaming, removing, blocking and locking contacts between simulated phones on
 * one test server. `strangers` opens the server and two phones, and `friendsWithChat` adds a
 * friendship and one delivered message; tests bring in further people or second devices from
 * there. News reaches other phones with a delay, so their state is awaited with `eventually`, or
 * read after `caughtUp`. Where phones go offline or the server's data is copied and put back, the
 * order of the steps is what makes the case.
 */
import { watchOutputs } from "@testing/outputs";
import {
  caughtUp,
  chatOf,
  eventually,
  goOnlineUnmerged,
  load,
  say,
  textsOf,
} from "@testing/phones/chatting";
import { befriend, openMessenger, openServer } from "@testing/phones/messenger";
import { expect, test, vi } from "vitest";
import { ECALLSTATES, EMsgTypes } from "@/wire/enums";
import { formatNumber } from "@/wire/numbers";

const PLEASE_ADD_ME = "Please add me to your contacts.";
const UNREACHABLE = /^Couldn.t reach the server/;
const NOBODY = "987654321";

/**
 * Handed to `openMessenger` as the loader, so what is merged here can be called on a phone, as in
 * `ada.addByNumber`. Where two modules export the same name, the later one wins.
 */
async function loadContacts() {
  const { setConcealing } = await import("@/core/appLock");
  const { DeadlineError } = await import("@/core/async/deadline");
  return {
    ...(await load()),
    ...(await watchOutputs()),
    ...(await import("./index")),
    ...(await import("./addByNumber")),
    ...(await import("./saveContact")),
    ...(await import("./blocking")),
    ...(await import("./favorites")),
    ...(await import("./offlineLock")),
    setConcealing,
    DeadlineError,
  };
}

/**
 * `open` is handed on along with the phones, so that a test can bring in a third person on the
 * same server.
 */
async function strangers() {
  const server = await openServer();
  const open = (name: string) => openMessenger(server, name, { load: loadContacts });
  return { server, open, ada: await open("Ada"), ben: await open("Ben") };
}

type Phone = Awaited<ReturnType<typeof strangers>>["ada"];

async function friendsWithChat() {
  const world = await strangers();
  const { ada, ben } = world;
  await befriend(ada, ben);
  await say(ada, ben, "Hello");
  // Waits for the delivery, so that a test which takes Ben offline at once doesn't do so with the
  // message still on its way.
  await eventually(() => textsOf(ben, ada)).toEqual(["Hello"]);
  return world;
}

const knows = (phone: Phone, other: Phone) => phone.dbService.getFriendByNumber(other.userNumber);
/**
 * Saves everybody as "Benny", whoever holds the number. The name matters: a contact whom the
 * server lists under the same name passes for an earlier attempt whose answer was lost, and under
 * another name he is refused.
 */
const add = (phone: Phone, userNumber: string, sendRequest = true) =>
  phone.addByNumber({ userNumber, name: "Benny", sendRequest });

/**
 * The part after the last slash, so a link that ends in "/abc" gives "abc".
 */
const keyIn = ({ data: link }: { data: unknown }) => String(link).split("/").at(-1) ?? "";

/**
 * `asking` is already running when it comes in, and waits for an answer. The press is tried until
 * it succeeds, because the question may not be up yet; awaiting `asking` first would wait for an
 * answer that nobody gives.
 */
async function confirm<Result>(phone: Phone, button: string, asking: Promise<Result>) {
  await eventually(() => phone.press(button)).toBeUndefined();
  return asking;
}

test("a contact whom only the server knows yet keeps the name under which he was saved", async () => {
  const { server, ada, ben } = await strangers();
  // Written straight into the server's store, so Ada's phone has no entry to refuse by. Only the
  // look-up shows that Ben is a contact, and "Benjamin" differs from the "Benny" that `add` asks
  // for.
  server.store.contacts.befriend(ada.userNumber, ben.userNumber, "Benjamin");
  expect(await add(ada, ben.userNumber)).toMatchObject({ status: "ERROR" });
  // The refused attempt still leaves the contact on the phone, under the server's name.
  expect(await knows(ada, ben)).toMatchObject({ isInMyContacts: true, userName: "Benjamin" });
  expect(server.store.contacts.between(ada.userNumber, ben.userNumber).name).toBe("Benjamin");
});

test("somebody's picture comes as she adds the other, and goes as she removes him", async () => {
  const { server, ada, ben } = await strangers();
  server.store.accounts.update(ada.userNumber, { thumbBase64: "her face" });
  await add(ben, ada.userNumber);
  const face = async () => (await ben.dbService.getFriendByName(ada.userNumber))?.thumbBase64;
  // Ben's own adding isn't enough: his phone knows Ada by now, but has no picture until she adds
  // him.
  expect(await face()).toBe("");
  await add(ada, ben.userNumber);
  await eventually(face).toBe("her face");
  await ada.friendsService.removeFriend(ben, { isDelete: true, skipConfirm: true });
  await eventually(face).toBe("");
});

test("somebody who was away learns at the next start that they were added", async () => {
  const { ada, ben } = await strangers();
  await ben.goOffline();
  expect(await add(ada, ben.userNumber)).toMatchObject({ status: "OK" });
  // Ben is offline, so this reads Ada's own copy of the request. Waiting for it makes sure that
  // the request exists before he comes back.
  await eventually(() => textsOf(ada, ben)).toEqual([PLEASE_ADD_ME]);

  const back = await ben.restart();
  await back.goOnline();
  await eventually(() => textsOf(back, ada)).toEqual([PLEASE_ADD_ME]);
  await eventually(() => knows(back, ada)).toMatchObject({ imHisFriend: true });
  // Read after a restart, to show that the contact was stored and not just held in memory.
  expect(await knows(await ada.restart(), ben)).toMatchObject({
    isInMyContacts: true,
    userName: "Benny",
  });
});

test("a device that was away learns of a new contact without a word", async () => {
  const { server, ada, ben } = await strangers();
  const tablet = await ada.openSecondDevice();
  await tablet.goOffline();
  await add(ada, ben.userNumber);
  await eventually(() => textsOf(ben, ada)).toEqual([PLEASE_ADD_ME]);

  await tablet.goOnline();
  await caughtUp(server, tablet);
  expect(await knows(tablet, ben)).toMatchObject({ userName: "Benny", isInMyContacts: true });
  // This means something only after `caughtUp`: any earlier, there would be no toast simply
  // because the news hadn't arrived.
  expect(tablet.toast()).toBeUndefined();
});

test("a request waits among the requests, and adding its sender frees both sides", async () => {
  const { server, ada, ben } = await strangers();
  server.store.accounts.update(ben.userNumber, { allowMessages: ECALLSTATES.ALLOW_CONTACT_REQ });
  const chatOn = (phone: Phone) => phone.dbService.getConversationsbyId(chatOf(ada, ben));

  await add(ada, ben.userNumber);
  await eventually(() => textsOf(ben, ada)).toEqual([PLEASE_ADD_ME]);
  expect(await chatOn(ben)).toMatchObject({ isSpam: true });
  // The flags mirror each other: `isSpam` tells of one's own side of the chat, `isInFriendsSpam`
  // of the partner's.
  expect(await chatOn(ada)).toMatchObject({ isSpam: false, isInFriendsSpam: true });

  // This `add` wants a request sent as well, but `askInNewChat` stops at a chat that already has a
  // message. That is why the list at the end holds a single request.
  await add(ben, ada.userNumber);
  expect(await chatOn(ben)).toMatchObject({ isSpam: false });
  await eventually(() => chatOn(ada)).toMatchObject({ isInFriendsSpam: false });
  for (const text of ["one", "two", "three"]) await say(ada, ben, text);
  await eventually(() => textsOf(ben, ada)).toEqual([PLEASE_ADD_ME, "one", "two", "three"]);
});

test("a caller asks again to be added once somebody has answered without doing so", async () => {
  const { ada, ben } = await strangers();
  async function askAsCaller(): Promise<void> {
    // Read anew for each call, because `askToBeAdded` goes by the flags of the entry that it is
    // given, such as `imHisFriend`.
    const friend = await knows(ada, ben);
    if (friend) await ada.askToBeAdded(friend, ada.userNumber);
  }
  await add(ada, ben.userNumber);
  // Ben has written nothing yet, so this takes the way through `askInNewChat`, which finds the
  // first request and sends no second.
  await askAsCaller();
  await eventually(() => textsOf(ben, ada)).toEqual([PLEASE_ADD_ME]);

  await say(ben, ada, "Who is it?");
  await eventually(() => textsOf(ada, ben)).toEqual([PLEASE_ADD_ME, "Who is it?"]);
  // Now one message from Ben is counted, so the check for an empty chat is skipped and the request
  // goes out again.
  await askAsCaller();
  await eventually(() => textsOf(ben, ada)).toEqual([PLEASE_ADD_ME, "Who is it?", PLEASE_ADD_ME]);
});

// In the first case `add` never comes to asking. In the second it does, but `mayBeAsked` says no,
// as `FRIENDS` is neither of the two settings that let a request through.
test.for([
  ["the box is unticked", ECALLSTATES.ALLOW_EVERYONE, false],
  ["the person takes messages from friends only", ECALLSTATES.FRIENDS, true],
] as const)("adding starts no chat when %s", async ([, allowMessages, sendRequest]) => {
  const { server, ada, ben } = await strangers();
  server.store.accounts.update(ben.userNumber, { allowMessages });
  expect(await add(ada, ben.userNumber, sendRequest)).toMatchObject({ status: "OK" });
  expect(await ada.dbService.getConversationsbyId(chatOf(ada, ben))).toBeNull();
});

test("every number that can't be added has its own answer, and behind the decoy PIN the same", async () => {
  const { open, ada, ben } = await strangers();
  const [cat, dan] = [await open("Cat"), await open("Dan")];
  await add(ada, ben.userNumber);
  // Blocked through the API, which asks no question that would have to be confirmed.
  await ada.apiService.blockFriend({ friendNumber: cat.userNumber });
  const answerTo = async (number: string) => (await add(ada, number)).data;

  expect(await answerTo(ada.userNumber)).toMatch(/your own Quon/);
  expect(await answerTo(NOBODY)).toMatch(/Nobody has this Quon/);
  expect(await answerTo(ben.userNumber)).toMatch(/already in your contacts/);
  expect(await answerTo(cat.userNumber)).toMatch(/You’ve blocked/);

  ada.setConcealing(true);
  // Ada's own number is left out, because `add` compares it before it looks at concealment and so
  // answers it as usual.
  for (const number of [NOBODY, ben.userNumber, cat.userNumber, dan.userNumber]) {
    expect(await answerTo(number)).toMatch(/That didn’t work/);
  }
  ada.openChats(ada.userNumber, ada.pin);

  // Five misses here are enough for a block, whatever came before. The attempts behind the decoy
  // PIN didn't count, as `add` refused them ahead of the look-up. Dan, who could be added
  // otherwise, then meets the block.
  for (let miss = 0; miss < 5; miss++) await answerTo(NOBODY);
  expect(await answerTo(dan.userNumber)).toMatch(/Too many unknown Quons/);
});

test("without the server nothing changes, and each failure is told", async () => {
  const { ada, ben } = await friendsWithChat();
  // A copy, so that a change made to the same object couldn't slip into both sides of the
  // comparison below.
  const before = { ...(await knows(ada, ben)) };
  const { removeFriend, removeAllContacts } = ada.friendsService;
  await ada.goOffline();

  expect((await add(ada, NOBODY)).data).toMatch(UNREACHABLE);
  expect((await ada.renameContact(ben.userNumber, "Benny")).data).toMatch(UNREACHABLE);
  expect(await confirm(ada, "Block", ada.toggleBlock(ben))).toBeNull();
  expect(await confirm(ada, "Yes", removeAllContacts())).toEqual({ status: "error" });
  for (const isDelete of [true, false]) {
    expect(await removeFriend(ben, { isDelete, skipConfirm: true })).toEqual({ status: "error" });
  }

  // One alert each for the block, the removal of all contacts and the two single removals. Adding
  // and renaming raise none: they hand their text back to the caller.
  await eventually(ada.alerts).toEqual(Array(4).fill(expect.stringMatching(UNREACHABLE)));
  expect(await knows(ada, ben)).toEqual(before);
  expect(await textsOf(ada, ben)).toEqual(["Hello"]);
});

test("a new name reaches the contact and one's other phone, and leaves a key that was renewed meanwhile", async () => {
  const { ada, ben } = await friendsWithChat();
  const tablet = await ada.openSecondDevice();
  // The tablet has to hold the old name first, or the check at the end could pass by a first load
  // of the contact instead of by news of the change.
  await eventually(() => knows(tablet, ben)).toMatchObject({ userName: "Ben" });
  // Left running on purpose, so that the key changes in the middle of it. A rename that wrote back
  // the whole entry as it had read it would put the old key in place again.
  const renaming = ada.renameContact(ben.userNumber, "Benny");
  await ada.dbService.updateFriend({ userNumber: ben.userNumber, secretKey: "renewed" });
  await renaming;

  expect(await knows(ada, ben)).toMatchObject({ userName: "Benny", secretKey: "renewed" });
  await eventually(() => knows(tablet, ben)).toMatchObject({ userName: "Benny" });
});

test("deleting asks first, keeps the chat, and shows the person by number", async () => {
  const { ada, ben } = await friendsWithChat();
  const remove = () => ada.friendsService.removeFriend(ben, { isDelete: true });
  // Set so that the removal has a favourite to clear; otherwise `isFavorite: false` at the end
  // would prove nothing.
  await ada.setFavorite(chatOf(ada, ben), true);

  // Saying no gives the same status as a failure, so only the unchanged entry shows that nothing
  // was done.
  expect(await confirm(ada, "Cancel", remove())).toEqual({ status: "error" });
  expect(await knows(ada, ben)).toMatchObject({ isInMyContacts: true, isFavorite: true });

  await confirm(ada, "Delete", remove());
  await eventually(() => knows(ben, ada)).toMatchObject({ imHisFriend: false });
  const restarted = await ada.restart();
  // Asks the server again after the restart, since its answer mustn't bring the contact or the old
  // name back.
  await restarted.messagesService.getFriendFromServer(ben.userNumber);
  expect(await knows(restarted, ben)).toMatchObject({
    userName: formatNumber(ben.userNumber),
    isInMyContacts: false,
    isFavorite: false,
    isBlockedByMe: false,
  });
  expect(await textsOf(restarted, ben)).toEqual(["Hello"]);
});

test("a server that was put back hears who was removed that day, and not who was added again", async () => {
  const { server, open, ada, ben } = await friendsWithChat();
  const cat = await open("Cat");
  await befriend(ada, cat);
  // Made before the copy, so the server still knows this key after it is put back.
  const key = keyIn(await ada.apiService.createQRLink());
  await server.copyData();
  // These removals, and the adding of Ben below, come after the copy, so the server forgets them
  // when it is put back. Only Ada's phone can tell it then.
  for (const friend of [ben, cat]) {
    await ada.friendsService.removeFriend(friend, { isDelete: true, skipConfirm: true });
  }
  await add(ada, ben.userNumber);
  for (const phone of [ada, ben, cat]) await phone.goOffline();
  await server.putBack();
  const friends = () => server.store.contacts.friendNumbersOf(ada.userNumber);
  // Makes sure that the server has really forgotten the removals; otherwise the wait below would
  // pass without Ada's phone doing anything.
  expect(friends()).toEqual([ben.userNumber, cat.userNumber]);
  await ada.goOnline();

  await eventually(friends).toEqual([ben.userNumber]);
  // `imHisFriend` stays true, because only Ada has ended the contact: Cat still has her.
  await eventually(() => knows(ada, cat)).toMatchObject({
    userName: formatNumber(cat.userNumber),
    isInMyContacts: false,
    imHisFriend: true,
  });
  // Her code from before that day lets nobody in whom she has removed.
  await cat.goOnline();
  expect(await cat.apiService.getShareURLData(key)).toMatchObject({ status: "error" });
});

test("a server that was put back isn't told by the one of two what the other has ended", async () => {
  const { server, ada, ben } = await friendsWithChat();
  const tablet = await ada.openSecondDevice();
  await tablet.messagesService.friendsOnSocketSync();
  await server.copyData();
  // Done after the copy and by Ben, so it is not for Ada's phones to report it later as a removal
  // of their own.
  await confirm(ben, "Cut off", ben.friendsService.removeFriend(ada));
  for (const phone of [ada, tablet]) {
    await eventually(() => knows(phone, ben)).toMatchObject({ isInMyContacts: false });
    await caughtUp(server, phone);
  }
  for (const phone of [ada, tablet, ben]) await phone.goOffline();
  await server.putBack();
  for (const phone of [ada, tablet]) {
    await phone.goOnline();
    // Waits until each phone has noted how far it has mended the server. Without that the last
    // check could pass just because a phone hadn't reported anything yet.
    await eventually(() => phone.prefs.MENDED_UP_TO.of(ada.userNumber).get()).toBeGreaterThan(0);
  }
  // Ben is listed again, as the server was put back to the time before his cut and neither of
  // Ada's phones has told it otherwise.
  expect(server.store.contacts.friendNumbersOf(ada.userNumber)).toEqual([ben.userNumber]);
});

test("a contact whose chat a backup has brought back as a favourite is one again", async () => {
  const { ada, ben } = await friendsWithChat();
  const laptop = await ada.openSecondDevice();
  await laptop.dbService.deleteAllMyFriends(ada.userNumber);
  // The laptop now has a chat marked as a favourite but no contact for it. The entry fetched next
  // has to take the mark over from the chat.
  await laptop.dbService.updateConversationsbyId(chatOf(ada, ben), { isFavorite: true });
  await laptop.messagesService.getFriendFromServer(ben.userNumber);
  expect(await knows(laptop, ben)).toMatchObject({ isInMyContacts: true, isFavorite: true });
});

test.for(["there", "away"])("terminating cuts all ties with somebody who is %s", async (where) => {
  const { server, ada, ben } = await friendsWithChat();
  if (where === "away") await ben.goOffline();
  // Without `isDelete` the removal is a cut: it also blocks the person and deletes the chat on
  // both sides.
  const removal = await confirm(ada, "Cut off", ada.friendsService.removeFriend(ben));
  expect(removal).toMatchObject({ data: { isInMyContacts: false, isBlockedByMe: true } });

  // He connects only after the cut is complete, so he has to learn of it from what has waited for
  // him.
  if (where === "away") await ben.goOnline();
  await eventually(() => textsOf(ben, ada)).toEqual([]);
  await eventually(() => knows(ben, ada)).toMatchObject({
    isInMyContacts: false,
    imHisFriend: false,
    isBlockedByFriend: true,
  });
  // Lets late news arrive before the chat is looked for, since one that came back afterwards would
  // go unnoticed.
  await caughtUp(server, ada);
  expect(await ada.dbService.getConversationsbyId(chatOf(ada, ben))).toBeNull();
  expect(await ada.friendsService.getBlockedFriends()).toEqual([
    { userNumber: ben.userNumber, userAlias: "Ben" },
  ]);
});

test("whoever had blocked a closed account can still cut it off, and so delete the chat", async () => {
  const { server, ada, ben } = await friendsWithChat();
  await ada.messagesService.justBlockUser(ben);
  await ben.apiService.deactivate();
  // The server tells others of a closed account step by step; the test goes on once it owes nobody
  // that news.
  await eventually(() => server.store.farewells.owed()).toEqual([]);
  // Neither the block nor the closing deletes the chat. That is left to the cut below.
  expect(await textsOf(ada, ben)).toEqual(["Hello"]);

  const removal = await confirm(ada, "Cut off", ada.friendsService.removeFriend(ben));
  expect(removal).toMatchObject({ status: "ok", data: { isBlockedByMe: true } });
  expect(await ada.dbService.getConversationsbyId(chatOf(ada, ben))).toBeNull();
});

test("somebody whom a server that was put back has forgotten can be cut off too", async () => {
  const { server, open, ada } = await friendsWithChat();
  await server.copyData();
  // Cat joins after the copy, so the server that is put back knows neither her account nor the
  // friendship.
  const cat = await open("Cat");
  await befriend(ada, cat);
  await say(ada, cat, "Welcome");
  for (const phone of [cat, ada]) await phone.goOffline();
  await server.putBack();
  await ada.goOnline();

  const removal = await confirm(ada, "Cut off", ada.friendsService.removeFriend(cat));
  expect(removal).toMatchObject({ status: "ok", data: { isInMyContacts: false } });
  expect(await ada.dbService.getConversationsbyId(chatOf(ada, cat))).toBeNull();
});

test("a cut that arrives late leaves a friendship that was made anew since", async () => {
  const { server, ada, ben } = await friendsWithChat();
  // Made before the cut, because Ada needs a way back to Ben while he is offline.
  const key = keyIn(await ben.apiService.createQRLink());
  await ben.goOffline();
  await confirm(ada, "Cut off", ada.friendsService.removeFriend(ben));
  // Ada undoes the block and befriends Ben again through his link, all before his phone has heard
  // of the cut.
  await ada.apiService.unblockFriend({ friendNumber: ben.userNumber });
  await ada.apiService.getShareURLData(key);
  await ada.apiService.addFriendFromLink({ friendNumber: ben.userNumber });

  await ben.goOnline();
  await caughtUp(server, ben);
  // The old cut has reached him by now, thanks to `caughtUp`, and mustn't end the newer
  // friendship.
  expect(await knows(ben, ada)).toMatchObject({ isInMyContacts: true, imHisFriend: true });
});

test("whoever cuts off somebody who has blocked him reads that the other keeps the chat", async () => {
  const { ada, ben } = await friendsWithChat();
  await ben.apiService.blockFriend({ friendNumber: ada.userNumber });
  // Ada's phone has to learn of Ben's block first, as the wording of the question depends on it.
  await ada.messagesService.getFriendFromServer(ben.userNumber);
  const removal = ada.friendsService.removeFriend(ben);
  await eventually(ada.alerts).toEqual([expect.stringMatching(/they keep theirs/)]);
  // The answer lets the removal that was started above come to its end, so that it isn't left open
  // behind the test.
  await confirm(ada, "Cancel", removal);
});

test("a cut that the other side hears of late is no failure", async () => {
  const { ada, ben } = await friendsWithChat();
  // Taken out before the spy replaces it; called by way of the service inside the mock, it would
  // call the mock again without end.
  const { emitSocketEvent } = ada.socketService;
  vi.spyOn(ada.socketService, "emitSocketEvent").mockImplementation((...event) => {
    // Searched as text, so that the type is found wherever it lies in the arguments. Only this
    // notice fails, and other events go out as usual.
    const isNotice = JSON.stringify(event).includes(EMsgTypes.conversationDeleted);
    if (isNotice) throw new ada.DeadlineError("Slow");
    return emitSocketEvent(...event);
  });
  const removal = await confirm(ada, "Cut off", ada.friendsService.removeFriend(ben));
  expect(removal).toMatchObject({ status: "ok", data: { isBlockedByMe: true } });
});

test("removing all contacts empties the address book and tells each of them", async () => {
  const { open, ada, ben } = await friendsWithChat();
  const cat = await open("Cat");
  await befriend(ada, cat);
  await confirm(ada, "Yes", ada.friendsService.removeAllContacts());

  expect(ada.appStore.getState().contactsList).toEqual([]);
  expect(await textsOf(ada, ben)).toEqual(["Hello"]);
  // Each of them is checked, as a removal in one go still has to reach everybody singly.
  for (const other of [ben, cat]) {
    await eventually(() => knows(other, ada)).toMatchObject({ imHisFriend: false });
  }
});

test("the offline lock holds on both phones, also when it is set just after connecting", async () => {
  const { ada, ben } = await friendsWithChat();
  await ada.goOffline();
  const finishMerge = await goOnlineUnmerged(ada);
  // Not awaited here, since the merge that it may have to wait for ends only with `finishMerge`
  // below. Hence the two are awaited together.
  const locking = ada.setOfflineLock(ben.userNumber, true);
  // A lock that is stored this early would be undone.
  await textsOf(ada, ben);
  await Promise.all([locking, finishMerge()]);
  // Both phones have to name Ada as the one who locked the chat, not just agree that it is locked.
  for (const phone of [ada, ben]) {
    await eventually(() => phone.dbService.getChatOfflineData(chatOf(ada, ben))).toEqual({
      offlineLocked: true,
      offlineLockedBy: ada.userNumber,
    });
  }
});
