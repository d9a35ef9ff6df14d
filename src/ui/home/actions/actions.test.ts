/*
 * Drives the chat actions of the home screen (erasing, muting, pinning, favourites, locks,
 * requests) on simulated phones that talk to a test server, and reads back what the phones, and in
 * places the server, hold. Many tests begin with the scene in which Ada has written to Ben, take
 * her offline, act, and connect her again. What is done offline waits as a pending event in her
 * database, so a test looks for it there before it kills the phone or puts the clock right. After
 * reconnecting, results are polled, or read once the merge with the server's conversation list has
 * ended.
 */
import { setTimeout as delay } from "node:timers/promises";
import { watchOutputs } from "@testing/outputs";
import {
  allTold,
  chatOf,
  eventually,
  goOnlineUnmerged,
  load,
  say,
  textsOf,
} from "@testing/phones/chatting";
import { groupOn, loadGroups } from "@testing/phones/grouping";
import { noteDevices, openFriends, openMessenger, openServer } from "@testing/phones/messenger";
import { expect, test, vi } from "vitest";
import { createChatID } from "@/wire/chatId";
import { EConvoType, EScoketEvents } from "@/wire/enums";
import { toChatDetails } from "@/wire/records/conversation";

const HOUR_MS = 3_600_000;

/**
 * What these modules export becomes part of the phone itself, which is why the tests call
 * `ada.muteFor` or `ada.setPinned`. The imports stand inside the function so that they run when a
 * phone is opened with it, not when the test file loads.
 */
async function loadActions() {
  return {
    ...(await load()),
    ...(await import("@/messaging/control/chats/erasing")),
    ...(await import("./erase")),
    ...(await import("./marks")),
    ...(await import("./mute")),
    ...(await import("./people")),
    ...(await import("@/services/contacts/favorites")),
    ...(await import("@/services/contacts/offlineLock")),
    toastRequest: (await import("@/core/alerts")).toastRequest,
  };
}

/**
 * Waits until Ben has the text, so the chat exists on both sides before a test cuts the line.
 * `chat` is a function because it has to read Ada's database afresh each time it is polled.
 */
async function adaWritesToBen() {
  const server = await openServer();
  const { ada, ben } = await openFriends(server, { load: loadActions });
  await say(ada, ben, "Hello");
  await eventually(() => textsOf(ben, ada)).toEqual(["Hello"]);
  const chatId = chatOf(ada, ben);
  return { server, ada, ben, chatId, chat: () => ada.dbService.getConversationsbyId(chatId) };
}

/** Until the clock is restored, what the phone does was done three days ago. */
function goBack({ prefs }: Awaited<ReturnType<typeof adaWritesToBen>>["ada"]) {
  // A server time noted before the jump would lie three days ahead of the clock that is set next.
  prefs.lastServerTime.remove();
  // The inner `Date.now()` is worked out once, while the spy still passes through to the real
  // clock. From then on time stands still, 259,200,000 ms ago, until the caller restores the mock.
  return vi.spyOn(Date, "now").mockReturnValue(Date.now() - 3 * 86_400_000);
}

/** Another device of hers, of which both know. */
async function withTablet({ ada }: Awaited<ReturnType<typeof adaWritesToBen>>) {
  // It is opened after "Hello" went out and doesn't get that text: the pin test finds only "Hi" on
  // it.
  const tablet = await ada.openSecondDevice();
  await noteDevices(ada, tablet);
  await noteDevices(tablet, ada);
  return tablet;
}

test("a chat erased for everyone while offline goes at once, and for the partner later", async () => {
  const { ada, ben, chatId, chat } = await adaWritesToBen();
  await ada.goOffline();
  await ada.eraseChatForEveryone(chatId);
  // Read once, without polling: offline, the chat must be gone by the time the erasure resolves.
  expect(await chat()).toBeNull();

  await ada.goOnline();
  // Ben's phone emptying shows that the erasure waited for the connection and then reached him.
  await eventually(() => textsOf(ben, ada)).toEqual([]);
  await eventually(chat).toBeNull();
  // The server's list could bring back the chat or its settings, so the keys are looked at only
  // after the merge.
  await ada.transport.conversationsMerged();
  const settings = ada.device.settings.getSettingKeys();
  expect(settings.filter((key) => key.includes(chatId))).toEqual([]);
});

test("whoever calls himself like a contact is told from him once his request is accepted", async () => {
  const { server, ada } = await adaWritesToBen();
  const other = await openMessenger(server, "BEN", { load: loadActions });
  await say(other, ada, "I have a new bank account");
  await eventually(() => textsOf(ada, other)).toHaveLength(1);
  expect(await ada.acceptRequest(other.userNumber)).toBe(true);
  const names = (await ada.dbService.getMyFriends()).map(({ userName }) => userName);
  // The newcomer gets the last three digits of his number, the earlier contact keeps his plain
  // name. Capitals sort before small letters, so "BEN (…)" comes ahead of "Ben".
  expect(names.sort()).toEqual([`BEN (${other.userNumber.slice(-3)})`, "Ben"]);
});

test("a mute set while offline is stored once the server has it, and outlasts its older list", async () => {
  const { ada, chatId, chat } = await adaWritesToBen();
  await ada.goOffline();
  ada.muteFor(chatId, ada.EMuteMinutes.ALWAYS);
  // A mute isn't shown ahead of the server's word: offline it is only queued.
  expect(ada.isMuted(chatId)).toBe(false);

  // The phone is connected while the merge of the conversation list is held back. The queued mute
  // is told first and the list let in after it, so the list still describes the chat as unmuted.
  const finishMerge = await goOnlineUnmerged(ada);
  await allTold(ada);
  await finishMerge();
  // Durations are in minutes, and "always" is a finite one: 5,256,000 / 1440 = 3650 days.
  await eventually(chat).toMatchObject({ isMuted: true, mutedDuration: 5_256_000 });
  await ada.toggleMute(chatId);
  await eventually(chat).toMatchObject({ isMuted: false, mutedAt: "", mutedDuration: 0 });
});

test("a chat that was begun, locked and muted offline is so on both devices, also after a kill", async () => {
  const { ada: before, ben } = await openFriends(await openServer(), { load: loadActions });
  const tablet = await before.openSecondDevice();
  const chatId = chatOf(before, ben);
  await before.goOffline();
  await before.sendText({ to: ben.userNumber, text: "Hello" });
  await before.setOfflineLock(ben.userNumber, true);
  before.muteFor(chatId, before.EMuteMinutes.ALWAYS);
  // The phone is killed next. Only what has reached the database survives that, so the queued mute
  // has to be seen there first.
  await eventually(() => before.dbService.getPendingSocketEvents(before.userNumber)).toContainEqual(
    expect.objectContaining({ eventName: EScoketEvents.convoConfig }),
  );

  // A restart gives a new phone object, and from here on `before` is no longer used.
  const ada = await before.restart();
  await ada.goOnline();
  const locked = { offlineLocked: true, offlineLockedBy: ada.userNumber };
  const settings = { ...locked, isMuted: true, mutedDuration: 5_256_000 };
  const isSetOn = ({ dbService }: typeof ada) =>
    eventually(() => dbService.getConversationsbyId(chatId)).toMatchObject(settings);
  for (const phone of [ada, tablet]) await isSetOn(phone);

  // A second restart shows that the settings are stored and that the merge at the start doesn't
  // undo them.
  const reopened = await ada.restart();
  await reopened.transport.conversationsMerged();
  await isSetOn(reopened);
});

test("a lock and a mute that are set in a new chat hold, though the friend begins the chat at the same moment", async () => {
  const { ada, ben } = await openFriends(await openServer(), { load: loadActions });
  const chatId = chatOf(ada, ben);
  await ada.goOffline();
  await ada.sendText({ to: ben.userNumber, text: "Hello" });
  await ada.setOfflineLock(ben.userNumber, true);
  ada.muteFor(chatId, ada.EMuteMinutes.ALWAYS);
  // Taken out before the spy is set, so that the replacement can pass questions on without calling
  // itself.
  const { askServer } = ada.socketService;
  const asking = vi.spyOn(ada.socketService, "askServer");
  asking.mockImplementation(async (...question) => {
    // Ada asks whether the chat exists before she begins it. Her question is kept waiting until
    // Ben has written, so by the time it goes out the chat has been begun by him, without her lock
    // or her mute.
    if (question[0] === EScoketEvents.checkConversationExists) {
      // All that needn't wait for the chat has left by then.
      await delay(300);
      await say(ben, ada, "Hi");
    }
    return askServer(...question);
  });
  await ada.goOnline();
  // Both texts must arrive, Ben's own first, since his was sent while Ada's still waited for the
  // answer.
  await eventually(() => textsOf(ben, ada)).toEqual(["Hi", "Hello"]);
  const locked = { offlineLocked: true, offlineLockedBy: ada.userNumber };
  for (const phone of [ada, ben]) {
    const again = await phone.restart();
    await again.transport.conversationsMerged();
    // The lock belongs to the chat and is expected on both phones, whereas the mute is Ada's own,
    // so Ben's duration stays 0. The comparison is with the phone from before the restart, which
    // is what the loop runs over.
    const mutedDuration = phone === ada ? ada.EMuteMinutes.ALWAYS : 0;
    const held = () => again.dbService.getConversationsbyId(chatId);
    await eventually(held).toMatchObject({ ...locked, mutedDuration });
  }
});

test("a lock that is set while the server is asked about the chat outlasts the answer", async () => {
  const { ada, ben, chatId } = await adaWritesToBen();
  // With the chat gone from her phone, Ada's next text has to ask the server about it again, and
  // that question is the moment this test needs.
  await ada.eraseChatForMe(chatId);
  await allTold(ada);
  const { askServer } = ada.socketService;
  const asking = vi.spyOn(ada.socketService, "askServer");
  // Only the first question is treated this way. The answer is fetched before the lock is set and
  // handed over after it, so it is already out of date when the sending code gets it.
  asking.mockImplementationOnce(async (...question) => {
    const answer = await askServer(...question);
    await ada.setOfflineLock(ben.userNumber, true);
    return answer;
  });
  await say(ada, ben, "Again");
  // Makes sure that the question held up was the one about the chat. With any other the lock
  // wouldn't have met the answer.
  expect(asking.mock.calls[0]?.[0]).toBe(EScoketEvents.checkConversationExists);
  const locked = { offlineLocked: true, offlineLockedBy: ada.userNumber };
  for (const { dbService } of [ada, ben]) {
    await eventually(() => dbService.getConversationsbyId(chatId)).toMatchObject(locked);
  }
});

test("what was chosen offline is told after days, and a mute gives way to one chosen elsewhere since", async () => {
  const scene = await adaWritesToBen();
  const { server, ada, ben, chatId, chat } = scene;
  const tablet = await withTablet(scene);
  await ada.goOffline();
  const threeDaysAgo = goBack(ada);
  // Read from the mocked clock, so this too lies three days back.
  const chosenAt = Date.now();
  ada.muteFor(chatId, ada.EMuteMinutes.FOR_ONE_WEEK);
  const favourite = { chatId, otherUser: ben.userNumber, isFavorite: true };
  await ada.messagesService.emitFavoriteChatSync({ ...favourite, type: "favoriteConversation" });
  const waiting = () => ada.dbService.getPendingSocketEvents(ada.userNumber);
  // Both events must be stored while the old clock still runs. If it were restored earlier, they
  // might be stamped with today.
  for (const eventName of [EScoketEvents.convoConfig, EScoketEvents.SYNC_USER_SETTINGS]) {
    await eventually(waiting).toContainEqual(expect.objectContaining({ eventName }));
  }
  threeDaysAgo.mockRestore();
  await ada.goOnline();
  const onTablet = () => tablet.dbService.getConversationsbyId(chatId);
  await eventually(onTablet).toMatchObject({ isMuted: true, isFavorite: true });
  // 10,080 minutes are 7 × 1440, the whole week. The duration isn't shortened by the days offline,
  // because the start is kept instead.
  await eventually(chat).toMatchObject({ isMuted: true, mutedDuration: 10_080 });
  // It has run for three days already, on each device and on the server.
  const { mutedAt } = (await chat()) ?? {};
  // The start must lie within a minute of the moment of choosing. Counted from the reconnection it
  // would be three days off, and the mute would last ten days rather than seven.
  expect(Math.abs(Number(mutedAt) - chosenAt)).toBeLessThan(60_000);
  const onServer = server.store.conversations.member(chatId, ada.userNumber);
  // The server's value is turned into a string to be compared with the strings the phones store.
  expect([(await onTablet())?.mutedAt, String(onServer?.mutedAt)]).toEqual([mutedAt, mutedAt]);

  await ada.goOffline();
  ada.muteFor(chatId, 0);
  // Gives the two choices different milliseconds, so that the tablet's is plainly the later one.
  await delay(5);
  tablet.muteFor(chatId, tablet.EMuteMinutes.FOR_ONE_DAY);
  const forADay = { isMuted: true, mutedDuration: 1440 };
  await eventually(onTablet).toMatchObject(forADay);
  await ada.goOnline();
  // Ada's older unmuting has to leave the queue first. Otherwise the check could pass before it
  // had any chance to displace the tablet's mute.
  await eventually(waiting).toEqual([]);
  for (const read of [chat, onTablet]) await eventually(read).toMatchObject(forADay);
});

test("a mute that was chosen by a clock that ran behind lasts as long as was asked", async () => {
  const { server, ada, chatId, chat } = await adaWritesToBen();
  await ada.goOffline();
  // Puts the phone's idea of the time nine hours back. A mute of eight hours stamped by it would
  // have ended an hour before it was asked for.
  ada.globalState.timeOffsetInMiliSeconds -= 9 * HOUR_MS;
  // The remembered server time is moved 24 hours back, so that even the lagging clock is later
  // than it.
  ada.prefs.lastServerTime.set(Date.now() - 24 * HOUR_MS);
  const chosenAt = Date.now();
  ada.muteFor(chatId, ada.EMuteMinutes.FOR_EIGHT_HOUR);
  await eventually(() => ada.dbService.getPendingSocketEvents(ada.userNumber)).toContainEqual(
    expect.objectContaining({ eventName: EScoketEvents.convoConfig }),
  );

  await ada.goOnline();
  await eventually(chat).toMatchObject({ isMuted: true, mutedDuration: 480 });
  const onServer = server.store.conversations.member(chatId, ada.userNumber);
  for (const mutedAt of [(await chat())?.mutedAt, onServer?.mutedAt]) {
    // Measured against the real time of choosing: phone and server must both have put the start
    // right, to within a minute.
    expect(Math.abs(Number(mutedAt) - chosenAt)).toBeLessThan(60_000);
  }
});

test("a mute that was taken back by a clock that ran behind doesn't hold", async () => {
  const { server, ada, chatId, chat } = await adaWritesToBen();
  await ada.goOffline();
  ada.globalState.timeOffsetInMiliSeconds -= 9 * HOUR_MS;
  ada.prefs.lastServerTime.set(Date.now() - 24 * HOUR_MS);
  // Muted and unmuted in a row under the same wrong clock. Once both are told, the unmuting must
  // be what counts.
  ada.muteFor(chatId, ada.EMuteMinutes.FOR_ONE_DAY);
  ada.muteFor(chatId, 0);
  const waiting = () => ada.dbService.getPendingSocketEvents(ada.userNumber);
  // The event's data is stored as text, so the unmuting is recognised by its type within that
  // text.
  const taken = expect.stringContaining(EConvoType.UNMUTE);
  await eventually(waiting).toContainEqual(expect.objectContaining({ eventData: taken }));

  await ada.goOnline();
  await eventually(waiting).toEqual([]);
  expect(server.store.conversations.member(chatId, ada.userNumber)?.mutedAt).toBeNull();
  await eventually(chat).toMatchObject({ isMuted: false });
});

test("a mute that ran out before the server heard of it doesn't begin then", async () => {
  const { ada, chatId, chat } = await adaWritesToBen();
  await ada.goOffline();
  const threeDaysAgo = goBack(ada);
  ada.muteFor(chatId, ada.EMuteMinutes.FOR_ONE_DAY);
  const waiting = () => ada.dbService.getPendingSocketEvents(ada.userNumber);
  await eventually(waiting).toContainEqual(
    expect.objectContaining({ eventName: EScoketEvents.convoConfig }),
  );
  threeDaysAgo.mockRestore();
  await ada.goOnline();
  await eventually(waiting).toEqual([]);
  // Unmuted is also how the chat looked before the server was told. The answer means something
  // only once the queue is empty and the merge is done.
  await ada.transport.conversationsMerged();
  // One day, begun three days ago, was over two days before the server heard of it.
  expect(await chat()).toMatchObject({ isMuted: false });
});

test("a pin meets an erasure on the other device: of the two the later holds", async () => {
  const scene = await adaWritesToBen();
  const { ada, ben, chatId } = scene;
  const tablet = await withTablet(scene);
  // Compares whether there is a pin, not its time.
  const pinsAreAlike = async (isPinned: boolean) => {
    for (const { dbService } of [ada, tablet]) {
      await eventually(async () =>
        Boolean((await dbService.getConversationsbyId(chatId))?.chatPinTime),
      ).toBe(isPinned);
    }
  };
  await say(ben, ada, "Hi");
  // An erasure spares what its device hasn't had.
  await eventually(() => textsOf(ada, ben)).toEqual(["Hello", "Hi"]);
  await eventually(() => textsOf(tablet, ben)).toEqual(["Hi"]);
  await tablet.goOffline();
  // Pin, erasure and text follow each other five milliseconds apart, so their order can be told
  // from their times. The text, written after the erasure, brings the chat back to both lists,
  // where a surviving pin would show.
  await tablet.setPinned(chatId, true);
  await delay(5);
  await ada.eraseChatForMe(chatId);
  await delay(5);
  await tablet.sendText({ to: ben.userNumber, text: "Still here" });
  await tablet.goOnline();
  await eventually(() => textsOf(ada, ben)).toEqual(["Still here"]);
  // The pin is older than the erasure, and goes with it although the server hears of it later.
  await pinsAreAlike(false);

  await tablet.goOffline();
  // The same meeting the other way round: now the erasure is the earlier one, and the pin made
  // after it has to stay.
  await ada.eraseChatForMe(chatId);
  await delay(5);
  await tablet.setPinned(chatId, true);
  await tablet.sendText({ to: ben.userNumber, text: "And here" });
  await tablet.goOnline();
  await eventually(() => textsOf(ada, ben)).toEqual(["And here"]);
  await pinsAreAlike(true);
});

test("a pin holds right after an erasure by a device whose clock runs ahead", async () => {
  const { ada, ben, chatId, chat } = await adaWritesToBen();
  // The erasure reaches five seconds into the future, as from a phone whose clock is fast. The pin
  // that follows is therefore stamped earlier than the erasure's limit, and must hold all the
  // same.
  await ada.dbService.eraseChatUpTo(chatId, { upTo: Date.now() + 5000 }, ada.userNumber);
  await ada.sendText({ to: ben.userNumber, text: "Again" });
  await ada.setPinned(chatId, true);
  expect((await chat())?.chatPinTime).not.toBe("");
});

test("the fifth pin is refused until another is taken out, however quick it comes", async () => {
  const { ada, chatId, chat } = await adaWritesToBen();
  // Nobody needs to be behind these numbers, as the chats are put straight into Ada's database.
  const others = [1, 2, 3, 4].map((last) => createChatID(ada.userNumber, `70000000${last}`));
  for (const other of others) await ada.dbService.addConversation({ chatId: other });

  // Each twice, as by somebody who sees nothing happen yet.
  await Promise.all([...others, ...others, chatId].map((each) => ada.setPinned(each, true)));
  // Nine calls start together. If each counted the pins before the others had stored theirs, all
  // would find room. Instead the four others fill the places, their second calls change nothing,
  // and the chat that came last is refused.
  expect(await chat()).toMatchObject({ chatPinTime: "" });
  expect(ada.toastRequest.get()?.title).toContain("4 chats");

  // Taking one out leaves three, so the refused chat now fits.
  await ada.setPinned(String(others[0]), false);
  await ada.setPinned(chatId, true);
  expect((await chat())?.chatPinTime).not.toBe("");
});

test("a chat and its friend become favourites together, whatever the friend was before", async () => {
  const { ada, ben, chatId, chat } = await adaWritesToBen();
  // The friend starts as a favourite while the chat isn't one, so a plain flip of both would leave
  // them apart.
  await ada.dbService.updateFriend({ userNumber: ben.userNumber, isFavorite: true });

  for (const isFavorite of [true, false]) {
    await ada.setFavorite(chatId, isFavorite);
    expect(await chat()).toMatchObject({ isFavorite });
    expect(await ada.dbService.getFriendByNumber(ben.userNumber)).toMatchObject({ isFavorite });
  }
});

test("whoever has taken the wrong row reads whose chat would go, and from whose phones", async () => {
  const { ada, ben, chatId } = await adaWritesToBen();
  const questions: unknown[] = [];
  let choices: unknown[] = [];
  // Notes the sheet's title and options, then closes it without a choice. That counts as thinking
  // better of it, so each question ends in `false` and nothing is erased.
  ada.subscribeTo(ada.EListners.actionSheetShowHide, (sheet) => {
    questions.push(sheet.titleText);
    choices = sheet.options.map(({ text }) => text);
    sheet.onActionSheetClose?.();
  });
  // A chat between a number and itself is the person's own notes.
  const notes = createChatID(ada.userNumber, ada.userNumber);
  for (const chat of [chatId, notes]) expect(await ada.askToEraseChats([chat])).toBe(false);
  expect(questions).toEqual([
    expect.stringContaining("“Ben”"),
    expect.stringContaining("“Note to self”"),
  ]);

  await ada.askToEraseChats([chatId]);
  expect(choices).toContain("Erase for everyone");
  // Somebody who has blocked Ada can't be reached by an erasure, so the sheet must leave that
  // choice out.
  await ada.dbService.updateFriend({ userNumber: ben.userNumber, isBlockedByFriend: true });
  await ada.askToEraseChats([chatId]);
  expect(choices).not.toContain("Erase for everyone");
});

/**
 * That no notice comes can't be polled for, so the test waits this long before it looks.
 */
const NOTICE_COMES_WITHIN_MS = 200;

test("what is erased in a group is asked about, and offline said to be gone only where it is", async () => {
  const ada = await openMessenger(await openServer(), "Ada", {
    load: async () => ({
      ...(await loadGroups()),
      ...(await watchOutputs()),
      ...(await import("./eraseInGroup")),
      ...(await import("@/core/appLock")),
    }),
  });
  const { groupId } = await ada.groupActions.create({ name: "Walkers", members: [] });
  const group = toChatDetails((await groupOn(ada, groupId)) ?? {});
  let choice = "";
  let about: string | undefined;
  // Picks the option whose label is in `choice`, which must be set before the question is asked. A
  // label that isn't offered gives -1, which stands for no choice, and `askToEraseInGroup` then
  // answers `false`.
  ada.subscribeTo(ada.EListners.actionSheetShowHide, ({ options, buttonIndex, titleText }) => {
    about = titleText;
    buttonIndex?.(options.findIndex(({ text }) => text === choice));
  });
  async function choose(option: string, answer: string): Promise<boolean> {
    choice = option;
    const erasing = ada.askToEraseInGroup(group);
    // The confirmation opens only after the sheet has been answered, so pressing is tried until it
    // succeeds.
    await eventually(() => ada.press(answer)).toBeUndefined();
    return erasing;
  }
  await ada.goOffline();

  expect(await choose("Erase all messages from my devices", "Cancel")).toBe(false);
  expect(about).toBe("Walkers");
  await choose("Erase all messages from my devices", "Erase");
  // Offline, the messages are gone from this phone at once, and the notice may say so.
  await eventually(ada.alerts).toEqual([expect.stringMatching(/were erased/)]);
  ada.alertService.dismissAll();

  await choose("Erase all messages for everyone", "Erase");
  // The members still have the messages, so the notice speaks of waiting and not of anything
  // erased.
  await eventually(ada.alerts).toEqual(["Waiting for a connection"]);
  ada.alertService.dismissAll();

  // A decoy opens before the erasure has ended: whoever knows its PIN isn't told of a group.
  choice = "Erase all messages from my devices";
  const erasing = ada.askToEraseInGroup(group);
  // Both happen in one go without an `await` between them. The erasure goes on only after this
  // function has returned, and by then the decoy is open.
  await eventually(() => {
    ada.press("Erase");
    ada.setConcealing(true, "decoy");
  }).toBeUndefined();
  // The caller still learns that something was erased. Only the notice, which would name the
  // group, is held back.
  expect(await erasing).toBe(true);
  await delay(NOTICE_COMES_WITHIN_MS);
  expect(ada.alerts()).toEqual([]);
});
