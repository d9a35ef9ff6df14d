/*
 * Plays several devices of one account against a friend's phone and a test server whose store is
 * read directly, and checks that the devices end up agreeing. The usual path takes the tablet
 * offline, changes something on another device, brings the tablet back and waits until the server
 * holds nothing more for it. News travels between the phones asynchronously, so a state that is
 * still to come is polled with eventually, while a plain expect follows only once the events in
 * question have been dealt with. Clocks, the disk and single service calls are bent to force an
 * order that would otherwise be rare.
 */
import { allTold, caughtUp, chatOf, eventually, say, sendByHand } from "@testing/phones/chatting";
import {
  chatOn,
  chattingPair,
  friendOn,
  linkDevice,
  open,
  type Phone,
  rowsOn,
  server,
  waitingFor,
  withServer,
} from "@testing/phones/controlling";
import { befriend, noteDevices } from "@testing/phones/messenger";
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { delay } from "@/core/async/deadline";
import { createChatID } from "@/wire/chatId";
import { ECALLSTATES, EConvoType, EMsgTypes, EScoketEvents } from "@/wire/enums";

withServer();

/**
 * Leaves both of Ada's devices with one unread message from Bob. unreadOn gives back a function
 * and not a number, because eventually has to read the count again and again; for the count at
 * this moment it is called twice over, as in unreadOn(ada)().
 */
async function unreadOnTwo() {
  const { ada, bob, chatId } = await chattingPair();
  const tablet = await linkDevice(ada);
  const unreadOn = (phone: Phone) => () => phone.dbService.getUnreadConversationCountById(chatId);
  await say(bob, ada, "Are you there?");
  for (const phone of [ada, tablet]) await eventually(unreadOn(phone)).toBe(1);
  return { ada, bob, chatId, tablet, unreadOn };
}

/**
 * An empty time unpins: "2" is sent with isPinned "true", and "" with "false". The local write and
 * the event for the other devices are handed to commitAndSync together. The times serve as plain
 * labels, by which the tests tell whose choice has won.
 */
function pin(on: Phone, chatId: string, chatPinTime: string): Promise<void> {
  const change = { type: "pinConversation", chatId, isPinned: String(chatPinTime !== "") };
  return on.commitAndSync(() => on.dbService.updateConversationsbyId(chatId, { chatPinTime }), {
    ...change,
    chatPinTime,
  });
}

describe("a second device", () => {
  // The removal reaches the tablet only after Ada has added Bob again. Before it repeats such an
  // action, repeatFriendAction asks the server how the contact stands, and an action that the
  // record no longer shows is dropped.
  test("hears late that a friendship was ended, and leaves alone what was taken up again", async () => {
    const { ada, bob, chatId } = await chattingPair();
    const tablet = await linkDevice(ada);
    await tablet.goOffline();

    await bob.messagesService.addConversationDeleteMessage(chatId, ada.userNumber, true);
    const isContact = () => server.store.contacts.between(ada.userNumber, bob.userNumber).isFriend;
    // The server must know of the end before Ada adds Bob again. The other way round the removal
    // would be the later of the two, and would rightly hold.
    await eventually(isContact).toBe(false);
    await ada.apiService.addFriend({ friendNumber: bob.userNumber, friendName: "Bobby" });
    await tablet.goOnline();

    await eventually(() => waitingFor(tablet)).toEqual([]);
    await eventually(() => friendOn(tablet, bob)).toMatchObject({ userName: "Bobby" });
    // Looks at the server and not at the tablet: what the tablet heard late must not have gone
    // back there as a new removal.
    expect(isContact()).toBe(true);
  });

  // Many kinds of change wait for the tablet at once. Some of them contradict each other or name
  // things that it doesn't have, so the test shows both that the later one wins and that an odd
  // one doesn't hold up the rest.
  test("repeats the settings that it missed, in order, and the server forgets them", async () => {
    const { ada, bob, chatId } = await chattingPair();
    const tablet = await linkDevice(ada);
    const call = { conversationId: chatId, created: "17", time: "17", type: EMsgTypes.missedCall };
    // The empty content gives this call no id, so that only its time, 17, can name it.
    await tablet.dbService.addMessage({ ...call, content: "{}", user: bob.userNumber });
    // Noted by each phone at a time of its own.
    const content = JSON.stringify({ logData: { id: "9", from: bob.userNumber } });
    const noted = { ...call, created: "15", time: "15", content, user: bob.userNumber };
    await tablet.dbService.addMessage(noted);
    // Another call, with the time of one of those that are deleted.
    const other = JSON.stringify({ logData: { id: "8", from: bob.userNumber } });
    // Its time, 14, is among the deleted ones, but its id "8" is not. A match by time alone would
    // delete this call as well.
    const kept = { ...noted, created: "14", time: "14", type: EMsgTypes.acceptedCall };
    await tablet.dbService.addMessage({ ...kept, content: other });
    const resent = { ...call, created: "18", time: "18", type: EMsgTypes.text, content: "Again" };
    await tablet.dbService.addMessage({ ...resent, user: ada.userNumber, isMsgSent: true });
    // In a group, two people's messages may have one id.
    await tablet.dbService.addMessage({ ...resent, user: bob.userNumber });
    await say(bob, ada, "Read on the phone");
    await eventually(() => rowsOn(tablet, chatId)).toContain("Read on the phone");
    // Whatever the tablet hadn't taken in yet would still wait on the server, and spoil the count
    // of one event below.
    await caughtUp(server, tablet);
    await tablet.goOffline();

    const service = ada.messagesService;
    await service.emitConversationReadSync(chatId);
    // The word that the chat was read has to be on the server before Bob writes again. It then
    // covers only the first message, and "Written since" stays unread on the tablet.
    await eventually(() => waitingFor(tablet)).toHaveLength(1);
    await say(bob, ada, "Written since");
    await service.emitSyncUserSettings({
      type: "removePrevResendMessage",
      chatId,
      messageId: "18",
    });
    const otherUser = bob.userNumber;
    const pin = { type: "pinConversation", chatId, isPinned: "true" };
    await service.emitSyncUserSettings({ ...pin, chatPinTime: "1" });
    await service.emitSyncUserSettings({ ...pin, chatPinTime: "2" });
    // Names a chat that the tablet doesn't have. It must neither create a row, since the list of
    // chats is compared below as having exactly one, nor keep the later events from being applied.
    await service.emitSyncUserSettings({ ...pin, chatId: "unknown", chatPinTime: "3" });
    const { data: qrLink } = await ada.apiService.createQRLink();
    await service.emitSyncUserSettings({ type: "syncQRCode", qrLink, created: "9" });
    // The two types mark different records, the chat's and the friend's, and each is checked on
    // its own below.
    for (const type of ["favoriteConversation", "favoriteFriend"] as const) {
      await service.emitFavoriteChatSync({ chatId, otherUser, isFavorite: 1, type });
    }
    // Traced through callsIn: the call at 17 has no id and goes by its time, the one at 15 goes by
    // its id "9" though no time names it, and the one at 14 has the id "8" and stays. The 0 and
    // the empty string name no call here.
    await service.emitCallLogsDeletedSync([0, "", 17, 14], ["9"]);
    await ada.apiService.updateUser({ allowVoiceNotes: ECALLSTATES.DISABLED, hideDS: false });
    await ada.apiService.updateUser({ isPurge: true, purge: "2592000" });
    await ada.apiService.updateUser({ isSelfDestruct: true, selfDestruct: "604800" });
    // Differs on purpose from the 2592000 that the server keeps. askServer takes no value from the
    // event, so the tablet must end up with the server's number. The same goes for the empty
    // self-destruct time in the next call, against 604800 on the server.
    await service.emitPurgeMessageSync("604800");
    await service.emitSelfDestructSync("");
    await service.emitUserDetail();
    await service.justBlockUser(bob);
    const mute = { type: EConvoType.MUTE, chatId, muteFor: 480 };
    await ada.socketService.emitAndWait(EScoketEvents.convoConfig, mute);
    await tablet.goOnline();

    await eventually(() => waitingFor(tablet)).toEqual([]);
    await eventually(() => friendOn(tablet, bob)).toMatchObject({
      isFavorite: true,
      isBlockedByMe: true,
    });
    // The time of a mute comes with the event. The tablet must store the one that the server has,
    // and not the time at which it heard of it, or the 480 minutes would start anew after each
    // absence.
    const mutedAt = String(server.store.conversations.member(chatId, ada.userNumber)?.mutedAt);
    // toMatchObject also compares the length of an array, so this fails if the pin for the unknown
    // chat has made a second one. The pin time "2" shows that the two pins were applied in the
    // order in which they were sent.
    expect(await tablet.dbService.getAllConversations()).toMatchObject([
      { chatId, chatPinTime: "2", isFavorite: true, isMuted: true, mutedAt, mutedDuration: 480 },
    ]);
    // Counts the later message, and the other author's message with the id of the one that was sent again.
    expect(await tablet.dbService.getConversationsCountbyId(chatId)).toBe(2);
    expect(await rowsOn(tablet, chatId, call.type)).toEqual([]);
    expect(await rowsOn(tablet, chatId, kept.type)).toHaveLength(1);
    // Two rows had the created "18". The one that is left must be Bob's, since only Ada's own
    // message was sent again.
    const left = await tablet.dbService.getMessagebyCreated(resent);
    expect(left?.user).toBe(bob.userNumber);
    expect(tablet.corvelService.get()).toMatchObject({
      qrLink,
      qrLinkCreationTime: "9",
      allowVoiceNotes: ECALLSTATES.DISABLED,
      hideDS: false,
    });
    const setting = (name: string) => tablet.prefService.getSetting(`${name}_${ada.userNumber}`);
    expect(setting("PURGE_MESSAGE_ID")).toBe("2592000");
    // 604800 seconds are 604,800,000 ms. The bound of 600,000,000 leaves 80 minutes for the time
    // that has passed since the setting was stored.
    expect(Number(setting("SELF_DESTRUCTION_TIME"))).toBeGreaterThan(Date.now() + 600_000_000);
  });

  // In both cases the call has the time +1000 on Ada's device and +2000 on the tablet. In the
  // second, a text at +1500 follows the call on hers but precedes it on the tablet. Held against
  // the times alone, what Ada has read up to would leave the call unread on the tablet.
  test.each([
    ["with what came before it", []],
    ["ahead of what was written since", [1500]],
  ])("has read a call %s, though each device noted it at a time of its own", async (_, since) => {
    const { ada, bob, chatId } = await chattingPair();
    const tablet = await linkDevice(ada);
    const written = await say(bob, ada, "As it rang");
    const later = (ms: number) => String(Number(written.created) + ms);
    const fromBob = { conversationId: chatId, user: bob.userNumber };
    const content = JSON.stringify({ logData: { id: "9", from: bob.userNumber } });
    const call = { ...fromBob, type: EMsgTypes.missedCall, content };
    // The tablet was away, and has the call by a notice that left later.
    const noted = [
      [ada, { created: later(1000), time: later(1000) }],
      [tablet, { created: later(-1000), time: later(2000) }],
    ] as const;
    // The written message has to be there first, as each device adds its own version of what came
    // after it.
    for (const [phone, times] of noted) {
      await eventually(() => rowsOn(phone, chatId)).toContain("As it rang");
      await phone.dbService.addMessage({ ...call, ...times });
      for (const ms of since) {
        const text = { ...fromBob, type: EMsgTypes.text, content: "Call me" };
        await phone.dbService.addMessage({ ...text, created: later(ms), time: later(ms) });
      }
    }
    ada.markRead(chatId);
    await eventually(() => tablet.dbService.getUnreadConversationCountById(chatId)).toBe(0);
  });

  // Ada's device already has the call when Bob's word of it goes out, while the tablet learns of
  // it only then. In the first case she has read past the call, in the second she has merely
  // hidden it, and hiding mustn't pass for reading.
  test.each([
    ["has read a call of which its caller tells long after that was read on the first", 0],
    ["has read nothing by a call that the first has only taken out of its chat", 2],
  ])("%s", async (_, unread) => {
    const { ada, bob, chatId } = await chattingPair();
    const tablet = await linkDevice(ada);
    await say(bob, ada, "Are you there?");
    const created = String(bob.getUniqueMessageTime());
    const logData = { id: "9", from: bob.userNumber, receiver: ada.userNumber, status: "missed" };
    const told = { callDuration: { secs: 0 }, missed: true, logData };
    const call = { conversationId: chatId, type: EMsgTypes.acceptedCall, user: bob.userNumber };
    const content = JSON.stringify(told);
    await ada.dbService.addMessage({ ...call, created, time: created, content });
    await ada.dbService.addCallLog({ ...logData, isLogFor: ada.userNumber });
    if (unread === 0) {
      await say(bob, ada, "Call me");
      await eventually(() => rowsOn(ada, chatId)).toContain("Call me");
      // She reads up to "Call me", which was written after the call. So the call counts as read on
      // the tablet too, although it gets there last.
      ada.markRead(chatId);
    } else await ada.dbService.hideCallLogsInChat(chatId, [created]);
    const unreadOn = (phone: Phone) => () => phone.dbService.getUnreadConversationCountById(chatId);
    // Gives 0 in the first case and 1 in the second, where "Are you there?" is still unread and
    // the hidden call no longer counts. The tablet, which has hidden nothing, ends with 2.
    await eventually(unreadOn(ada)).toBe(unread && 1);
    await sendByHand(bob, ada, { type: EMsgTypes.acceptedCall, sealed: told });
    // Until the call is stored, the tablet's count says nothing about how the call was judged.
    await eventually(() => tablet.dbService.getAllCallMessages()).toHaveLength(1);
    await allTold(ada);
    await caughtUp(server, tablet);
    await eventually(unreadOn(tablet)).toBe(unread);
  });

  // What Ada reads last is a message that the tablet doesn't have. The tablet must still work out
  // that "Lasting" came before it, and count that one as read.
  test.each([
    ["disappeared", 60],
    ["been erased", 0],
  ])("has read what stood before a message that has %s there", async (_, duration) => {
    const { ada, bob, chatId } = await chattingPair();
    const tablet = await linkDevice(ada);
    const later = (ms: number) => String(Number(bob.getUniqueMessageTime()) + ms);
    const text = { conversationId: chatId, type: EMsgTypes.text, user: bob.userNumber };
    // Both were written offline, and left together.
    const lasting = { ...text, content: "Lasting", created: later(0), time: later(2000) };
    for (const { dbService } of [ada, tablet]) await dbService.addMessage(lasting);
    const brief = { ...text, content: "Brief", created: later(1000), time: later(3000) };
    // Only Ada's device gets this row, which makes it look as if the tablet had already lost its
    // own. A duration of 60 makes it a message that disappears, and 0 an ordinary one that was
    // erased.
    await ada.dbService.addMessage({ ...brief, duration });
    ada.markRead(chatId);
    await eventually(() => tablet.dbService.getUnreadConversationCountById(chatId)).toBe(0);
  });

  test("takes the timer that was set last, whoever set it while it was away", async () => {
    const { ada, bob, chatId } = await chattingPair();
    const tablet = await linkDevice(ada);
    const isSetTo = async (phone: Phone, bubbleMessageTimer: number) =>
      eventually(() => chatOn(phone, chatId)).toMatchObject({ bubbleMessageTimer });
    // Waits for both phones before it returns, so that the next setter already knows the timer
    // that it replaces.
    const set = async (phone: Phone, seconds: number) => {
      await phone.setChatTimer({ account: phone.userNumber, chatId }, seconds);
      for (const other of [ada, bob]) await isSetTo(other, seconds);
    };
    // Goes through both orders, so that neither the account's own device nor the friend can win by
    // who they are: 60 comes second each time and must hold.
    for (const setters of [
      [ada, bob],
      [bob, ada],
    ] as const) {
      await tablet.goOffline();
      await set(setters[0], 3600);
      await set(setters[1], 60);
      await tablet.goOnline();
      await eventually(() => waitingFor(tablet)).toEqual([]);
      expect(await chatOn(tablet, chatId)).toMatchObject({ bubbleMessageTimer: 60 });
    }
    await set(ada, 0);
    await isSetTo(tablet, 0);

    // The tablet's own choice follows what it wrote before, behind the list of chats with which a
    // connection begins.
    await tablet.goOffline();
    await tablet.sendText({ to: bob.userNumber, text: "offline" });
    await tablet.setChatTimer({ account: ada.userNumber, chatId }, 120);
    await tablet.goOnline();
    for (const phone of [ada, bob, tablet]) await isSetTo(phone, 120);

    // An earlier choice that comes last overrules none of them.
    await ada.goOffline();
    // Ada chooses first but is heard last. Her 0 has the older date, so Bob's 30 must stand on all
    // three devices once she is back.
    await ada.setChatTimer({ account: ada.userNumber, chatId }, 0);
    // Puts the two choices into different milliseconds, without which their dates couldn't tell
    // which came first.
    await delay(5);
    await bob.setChatTimer({ account: bob.userNumber, chatId }, 30);
    await isSetTo(tablet, 30);
    await ada.goOnline();
    await allTold(ada);
    for (const phone of [ada, bob, tablet]) await isSetTo(phone, 30);
  });

  // Ada chooses before any message has been written. The choices are therefore first read by the
  // chat's id alone, and then, after Bob's "Hello", from the chat's own row as well.
  test("disguises its notes and forbids saving as the first does, from the chat's first message on", async () => {
    const [ada, bob] = [await open("Ada"), await open("Bob")];
    const tablet = await linkDevice(ada);
    await befriend(ada, bob);
    const chatId = chatOf(ada, bob);
    const choicesOn = async ({ dbService }: Phone) => [
      await dbService.getVoiceFilterName(chatId),
      await dbService.maySaveFrom(chatId),
    ];
    await ada.chooseVoiceFilter("Hacker Filter", chatId);
    await ada.chooseAllowDownload(false, chatId);
    await eventually(() => choicesOn(tablet)).toEqual(["Hacker Filter", false]);
    await say(bob, ada, "Hello");
    await eventually(() => chatOn(tablet, chatId)).toMatchObject({ voiceFilter: "Hacker Filter" });

    await noteDevices(tablet, ada);
    await tablet.chooseVoiceFilter("None", chatId);
    await eventually(() => choicesOn(ada)).toEqual(["None", false]);
  });

  // Voices saved with saveVoiceFilter carry no date, unlike those made with chooseVoiceFilter.
  // Whichever device is updated first speaks while the other can't understand it, and the outcome
  // must be the same both ways.
  test.each(["phone", "tablet"])(
    "agrees with the first on what earlier releases kept to the device, though the %s is updated first",
    async (first) => {
      const { ada, chatId } = await chattingPair();
      const account = ada.userNumber;
      const disguised = createChatID(account, "300000008");
      const plain = createChatID(account, "300000009");
      const chats = [chatId, disguised, plain];
      // With a date, and the tablet never hears of it.
      await ada.chooseVoiceFilter("None", chatId);
      const tablet = await linkDevice(ada);
      await noteDevices(tablet, ada);
      await ada.dbService.saveVoiceFilter("Hacker Filter", disguised);
      await ada.dbService.saveVoiceFilter("None", plain);
      // The tablet disagrees with the first device on all three chats, so each of them tests
      // another rule for who wins.
      for (const chat of chats) await tablet.dbService.saveVoiceFilter("Robot Filter", chat);
      await tablet.dbService.addUser({ userNumber: account });
      tablet.prefs.ALLOW_DOWNLOAD.of(chatId, account).set(false);

      // The updated device speaks alone at first, and its words are lost. Both must agree after
      // the other one's exchange, so the first has to tell its own choices again once it hears
      // from that one.
      const [updated, outdated] = first === "phone" ? [ada, tablet] : [tablet, ada];
      await outdated.goOffline();
      await updated.exchangeProtections();
      await allTold(updated);
      // The earlier release doesn't know what it hears, and has the server delete it.
      server.store.db.run("DELETE FROM inbox");
      await outdated.goOnline();
      await outdated.exchangeProtections();
      for (const { dbService } of [ada, tablet]) {
        const voices = () => Promise.all(chats.map(dbService.getVoiceFilterName));
        // In the first chat Ada's dated "None" beats the tablet's undated disguise. In the second,
        // two undated disguises meet and both devices settle on "Hacker Filter". In the third
        // neither is dated, and a disguise beats "None".
        await eventually(voices).toEqual(["None", "Hacker Filter", "Robot Filter"]);
        // Only the tablet had forbidden saving, without a date, and the ban must reach the first
        // device too.
        await eventually(() => dbService.maySaveFrom(chatId)).toBe(false);
      }
    },
  );

  // Ada's first choices are dated and the tablet's later ones are not. Normally the dated ones
  // would win, but they belong to the chat that was erased, and must have gone with it. The two
  // cases place the new beginning before and after the exchange.
  test.each(["since", "before"])(
    "keeps what was chosen %s a chat began anew, though the first had chosen otherwise until it was erased",
    async (moment) => {
      const { ada, bob, chatId } = await chattingPair();
      const tablet = await linkDevice(ada);
      await noteDevices(tablet, ada);
      await ada.chooseAllowDownload(false, chatId);
      await ada.chooseVoiceFilter("Robot Filter", chatId);
      await allTold(ada);
      await ada.eraseChatForMe(chatId);
      await eventually(() => chatOn(tablet, chatId)).toBeNull();
      const beginAnew = async () => {
        await say(bob, ada, "Hello again");
        for (const device of [ada, tablet]) {
          // The exact list also shows that nothing from before the erasure has come back.
          await eventually(() => rowsOn(device, chatId)).toEqual(["Hello again"]);
        }
      };
      if (moment === "since") await beginAnew();
      // With the chat, the ban on saving has gone from both devices, so the ban found at the end
      // can only be the tablet's new one.
      for (const { dbService } of [ada, tablet])
        expect(await dbService.maySaveFrom(chatId)).toBe(true);
      // An earlier release dates neither.
      await tablet.dbService.saveSavingChoice(false, chatId);
      await tablet.dbService.saveVoiceFilter("Hacker Filter", chatId);

      await tablet.exchangeProtections();
      await allTold(tablet);
      await caughtUp(server, ada);
      // Goes back and forth once: Ada hears the tablet, and anything that she answers is taken in
      // as well. An answer that undid the tablet's choice would otherwise come after the checks
      // and go unnoticed.
      await allTold(ada);
      await caughtUp(server, tablet);
      if (moment === "before") await beginAnew();
      for (const { dbService } of [ada, tablet]) {
        expect(await dbService.maySaveFrom(chatId)).toBe(false);
        expect(await dbService.getVoiceFilterName(chatId)).toBe("Hacker Filter");
      }
    },
  );

  // Tests two rules at once. Where nobody has dated a voice, the devices must settle on one of
  // those that are there. Where the first has dated its choice, an undated row on another device
  // must not travel and replace it.
  test("agrees with another linked one on voices that nobody has dated, and takes back none that the first has chosen since", async () => {
    const { ada, chatId } = await chattingPair();
    const [tablet, laptop] = [await linkDevice(ada), await linkDevice(ada)];
    const devices = [ada, tablet, laptop];
    for (const device of devices) await noteDevices(device, ...devices);
    const undated = createChatID(ada.userNumber, "300000008");
    await tablet.dbService.saveVoiceFilter("Robot Filter", undated);
    await laptop.dbService.saveVoiceFilter("Hacker Filter", undated);
    await ada.chooseVoiceFilter("Child Filter", chatId);
    for (const { dbService } of devices) {
      await eventually(() => dbService.getVoiceFilterName(chatId)).toBe("Child Filter");
    }
    // It has noted the choice, and is about to carry it out.
    await tablet.dbService.saveVoiceFilter("None", chatId);

    for (const device of [tablet, laptop, ada]) {
      await device.exchangeProtections();
      await allTold(device);
    }
    const voices = (chat: string) =>
      Promise.all(devices.map(({ dbService }) => dbService.getVoiceFilterName(chat)));
    // Which of the two disguises wins is left open. What counts is that all three devices name the
    // same one, and that Ada's lack of a choice doesn't win over both.
    await eventually(async () => new Set(await voices(undated)).size).toBe(1);
    expect(await voices(undated)).not.toContain("None");
    // The tablet keeps its "None", as the exchange doesn't force the dated choice on it either,
    // and it doesn't spread that "None" to the other two.
    expect(await voices(chatId)).toEqual(["Child Filter", "None", "Child Filter"]);
  });

  test("hears nothing of an account that is left while its protections are read, and hears of them later", async () => {
    const { ada, chatId } = await chattingPair();
    const tablet = await linkDevice(ada);
    const account = ada.userNumber;
    await ada.dbService.saveVoiceFilter("Robot Filter", chatId);
    const { getProtections } = ada.dbService;
    // Changes the account between the reading and the sending. The rows handed back still belong
    // to Ada's account while another one is current, and none of them may be sent in the name of
    // that one.
    vi.spyOn(ada.dbService, "getProtections").mockImplementationOnce(async (of) => {
      const read = await getProtections(of);
      ada.globalState.currentUser = "300000007";
      // With a second device the new account has somebody to tell, so an empty result below
      // doesn't merely come from a lack of listeners.
      await ada.dbService.addOrUpdateUserDevice({ deviceUdid: "other" }, "300000007");
      return read;
    });
    await ada.exchangeProtections();
    const others = await ada.dbService.getPendingSocketEvents("300000007");
    expect(others.filter(({ eventData }) => eventData.includes(chatId))).toEqual([]);
    ada.globalState.currentUser = account;
    // The exchange that was broken off mustn't count as done, or the tablet would never hear of
    // "Robot Filter".
    await ada.exchangeProtections();
    await eventually(() => tablet.dbService.getVoiceFilterName(chatId)).toBe("Robot Filter");
  });

  test("leaves a change that only a later release knows on the server until it is updated", async () => {
    const { ada } = await chattingPair();
    const tablet = await linkDevice(ada);
    const { emitSyncUserSettings, emitPurgeMessageSync } = ada.messagesService;
    await emitSyncUserSettings({ type: "quietPolls" });
    // In each round a change that the tablet knows follows the unknown one, and just one event is
    // left waiting. So the unknown one neither blocks what comes after it nor is released by a new
    // connection.
    for (let connection = 1; connection <= 2; connection++) {
      await emitPurgeMessageSync("604800");
      await allTold(ada);
      await eventually(() => waitingFor(tablet)).toHaveLength(1);
      await tablet.goOffline();
      await tablet.goOnline();
    }
  });

  test("agrees with the first on a choice that it made while an earlier one was coming in", async () => {
    const { ada, chatId } = await chattingPair();
    const tablet = await linkDevice(ada);
    const { noteIfLatest } = tablet.dbService;
    let chosen: Promise<void> | undefined;
    // Makes the tablet choose right after it has found Ada's pin to be the latest, but before that
    // pin is written. If the check and the write could be parted, the older "1" would land on top
    // of the newer unpinning.
    vi.spyOn(tablet.dbService, "noteIfLatest").mockImplementationOnce(async (...choice) => {
      const isLatest = await noteIfLatest(...choice);
      chosen = pin(tablet, chatId, "");
      // The tablet's own choice may have to wait until the incoming one is finished. Waiting for
      // it here without a limit would then never end, so the check goes on after 100 ms at the
      // latest.
      await Promise.race([chosen, delay(100)]);
      return isLatest;
    });
    await noteDevices(tablet, ada);
    await pin(ada, chatId, "1");
    await eventually(() => waitingFor(tablet)).toEqual([]);
    await chosen;
    await allTold(tablet);
    await caughtUp(server, ada);
    const pinOn = async (phone: Phone) => (await chatOn(phone, chatId))?.chatPinTime;
    expect(await Promise.all([ada, tablet].map(pinOn))).toEqual(["", ""]);
  });

  // The tablet's "1" is older but reaches the others last, and Ada's "2" must hold on both. The
  // second half then shows that a change which couldn't be written isn't lost.
  test("agrees with the first on a choice that both made while they were apart", async () => {
    const { ada, chatId } = await chattingPair();
    const tablet = await linkDevice(ada);
    await noteDevices(tablet, ada);
    const choose = (phone: Phone, pinTime: string) => pin(phone, chatId, pinTime);
    await tablet.goOffline();
    await choose(tablet, "1");
    // Choices are told apart by the millisecond.
    await delay(5);
    await choose(ada, "2");
    const erasure = { upTo: Date.now(), keepsChat: true };
    // Erases the messages but keeps the chat. The pin, and the knowledge of when it was chosen,
    // must outlast this, or the tablet's older "1" could win on its return.
    await ada.dbService.eraseChatUpTo(chatId, erasure, ada.userNumber);
    await tablet.goOnline();
    await allTold(tablet);
    for (const phone of [tablet, ada]) {
      await eventually(() => waitingFor(phone)).toEqual([]);
      expect(await chatOn(phone, chatId)).toMatchObject({ chatPinTime: "2" });
    }

    // What finds no space on the disk comes again.
    const noting = vi.spyOn(tablet.dbService, "noteIfLatest");
    tablet.device.setDiskFull(true);
    await choose(ada, "3");
    // Space is freed only after the attempt has failed, otherwise the change might go through the
    // first time.
    await eventually(() => noting.mock.settledResults).toMatchObject([{ type: "rejected" }]);
    tablet.device.setDiskFull(false);
    // A later change succeeds while the failed one still waits. Exactly one event must be left on
    // the server, since the success of one mustn't release the other.
    await ada.messagesService.emitSyncUserSettings({ type: "syncQRCode" });
    await eventually(() => tablet.corvelService.get().qrLink).toContain("/invite/");
    await eventually(() => waitingFor(tablet)).toHaveLength(1);
    // The server repeats what it has kept at the next connection, so the tablet leaves and comes
    // back to get the "3".
    await tablet.goOffline();
    await tablet.goOnline();
    await eventually(() => waitingFor(tablet)).toEqual([]);
    expect(await chatOn(tablet, chatId)).toMatchObject({ chatPinTime: "3" });
  });

  // An edit and a pin from the tablet arrive after the other phones have dropped their old
  // markers. Both were overtaken by later ones from Ada, and must lose by their dates although no
  // marker is left to recognise them by.
  test("changes nothing that was chosen since, though it comes back after more than a month", async () => {
    const { ada, bob, chatId } = await chattingPair();
    const tablet = await linkDevice(ada);
    await noteDevices(tablet, ada);
    const text = await say(ada, bob, "at 5");
    for (const phone of [tablet, bob]) {
      await eventually(() => rowsOn(phone, chatId)).toContain("at 5");
    }
    const change = async (phone: Phone, words: string, pinTime: string) => {
      await phone.addEditMessage(text, words);
      await pin(phone, chatId, pinTime);
    };
    await tablet.goOffline();
    await change(tablet, "at 6", "1");
    await delay(5);
    await change(ada, "at 7", "2");
    await eventually(() => rowsOn(bob, chatId)).toContain("at 7");
    for (const { dbService, globalState, userNumber } of [ada, bob]) {
      // Only the dropping of markers sees a clock that is 40 days ahead. Markers made a moment ago
      // count as old for that one call, and everything after it runs on the usual time again.
      globalState.timeOffsetInMiliSeconds += 40 * 86_400_000;
      await dbService.dropOldMarkers(userNumber);
      globalState.timeOffsetInMiliSeconds -= 40 * 86_400_000;
    }
    await tablet.goOnline();
    await allTold(tablet);
    for (const phone of [tablet, ada, bob]) {
      await caughtUp(server, phone);
      expect(await rowsOn(phone, chatId)).toContain("at 7");
    }
    for (const phone of [tablet, ada]) {
      expect(await chatOn(phone, chatId)).toMatchObject({ chatPinTime: "2" });
    }
  });

  // Ada's clock is 3 seconds ahead, so by the bare clocks the tablet's answer would be dated
  // before the choice that it answers. It was made in knowledge of that choice, and must replace
  // it.
  test("replaces what was just chosen on the first, whose clock is ahead", async () => {
    const { ada, chatId } = await chattingPair();
    const tablet = await linkDevice(ada);
    await noteDevices(tablet, ada);
    ada.globalState.timeOffsetInMiliSeconds += 3000;
    const { userNumber: account } = ada;
    async function mute(on: Phone, minutes: number): Promise<void> {
      const type = minutes ? EConvoType.MUTE : EConvoType.UNMUTE;
      // One stamp serves both the event and the device's own row, so that the two count as the
      // same choice when they are compared later.
      const chosenAt = on.getUniqueMessageTime();
      const event = { type, chatId, muteFor: minutes, chosenAt };
      await on.socketService.emitAndWait(EScoketEvents.convoConfig, event);
      await on.storeMute(chatId, minutes, { chosenAt: String(chosenAt), account });
    }
    await pin(ada, chatId, "1");
    await mute(ada, 480);
    // The tablet must have heard both choices before it makes its own. Otherwise they would be
    // choices made apart, and Ada's later dates would win.
    await eventually(() => chatOn(tablet, chatId)).toMatchObject({
      chatPinTime: "1",
      isMuted: true,
    });
    await pin(tablet, chatId, "");
    await mute(tablet, 0);
    await allTold(tablet);
    for (const phone of [tablet, ada]) {
      await eventually(() => chatOn(phone, chatId)).toMatchObject({
        chatPinTime: "",
        isMuted: false,
      });
    }
  });

  // Ada's pin is dated a day ahead, and the tablet undoes it after hearing of it. Ada hears of
  // that only when two more days have passed, and must still take it as the later choice.
  test("is heard days later by the first, whose clock ran ahead when it last chose", async () => {
    const { ada, chatId } = await chattingPair();
    const tablet = await linkDevice(ada);
    await noteDevices(tablet, ada);
    await ada.goOffline();
    ada.globalState.timeOffsetInMiliSeconds += 86_400_000;
    await pin(ada, chatId, "1");
    await ada.goOnline();
    await eventually(() => chatOn(tablet, chatId)).toMatchObject({ chatPinTime: "1" });
    await ada.goOffline();
    await pin(tablet, chatId, "");
    await allTold(tablet);

    // The real function is kept before the spy replaces it; calling Date.now inside the mock would
    // call the mock itself without end.
    const { now } = Date;
    const clock = vi.spyOn(Date, "now").mockImplementation(() => now() + 2 * 86_400_000);
    onTestFinished(() => clock.mockRestore());
    await ada.goOnline();
    await eventually(() => chatOn(ada, chatId)).toMatchObject({ chatPinTime: "" });
  });

  // Each event is a day old and contradicts what holds now. Contacts and privacy are checked
  // against the server, while the mute is settled by when it was chosen.
  test("isn't talked out of what holds by what another did days ago", async () => {
    const { ada, bob, chatId } = await chattingPair();
    const { userNumber } = bob;
    let created = Date.now() - 86_400_000;
    const hearLate = (type: string, change: object) =>
      ada.messagesService.processUpdateUserSetting({
        ...{ type, created: String(created++), conversationId: "own", chatId },
        ...change,
      });
    const hearAction = (eventType: string, whatsMyName?: string) => {
      const content = JSON.stringify({ eventType, userNumber, whatsMyName });
      return hearLate("friendAction", { message: { content } });
    };
    const allowCalls = ECALLSTATES.DISABLED;
    await ada.apiService.updateUser({ allowCalls });
    await ada.corvelService.set({ allowCalls });
    const chosenAt = String(Date.now());
    await ada.storeMute(chatId, 480, { chosenAt, account: ada.userNumber });

    // The server's record shows Bob as a contact who isn't blocked and isn't called "Robert", so
    // isOverruled stops all three actions.
    for (const action of ["removed", "block", "editName"]) await hearAction(action, "Robert");
    // She was added and removed while this device was away, and word of the first comes last.
    const eve = await open("Eve");
    const added = { eventType: "added", userNumber: eve.userNumber, whatsMyName: "Eve" };
    await hearLate("friendAction", { message: { content: JSON.stringify(added) } });
    // The server doesn't have Eve as a contact, so the late "added" is overruled. There may be no
    // record of her at all, which is as good here as one that says no.
    expect((await friendOn(ada, eve))?.isInMyContacts).toBeFalsy();
    // Carries no chosenAt, so setMute goes by its created, a day before the mute that was stored
    // above.
    await hearLate(EConvoType.UNMUTE, { muteFor: 0 });
    const content = JSON.stringify({ allowCalls: ECALLSTATES.ALLOW_EVERYONE });
    // followPrivacy takes only the calling medium from an event. The old permission in it is
    // ignored, and the server's DISABLED stays.
    await hearLate("userPrivacy", { message: { content } });
    const isAsBefore = { isInMyContacts: true, isBlockedByMe: false, userName: "Bob" };
    expect(await friendOn(ada, bob)).toMatchObject(isAsBefore);
    expect(await chatOn(ada, chatId)).toMatchObject({ isMuted: true, mutedDuration: 480 });
    expect(ada.corvelService.get()).toMatchObject({ allowCalls });
  });

  test("goes by the latest choice, though the one before it was dated ahead", async () => {
    const { ada, chatId } = await chattingPair();
    const { userNumber: account } = ada;
    const now = Date.now();
    // Chosen offline, while the phone's clock was hours ahead.
    await ada.storeMute(chatId, 480, { chosenAt: String(now + 8 * 3_600_000), account });
    // By date alone the mute would stay, being 28,800,000 ms ahead. Both were chosen on this phone
    // one after the other, so the second must win.
    await ada.storeMute(chatId, 0, { chosenAt: String(now), account });
    expect(await chatOn(ada, chatId)).toMatchObject({ isMuted: false });
  });

  // The tablet has only the first message when it reads the chat, so "Call me!" must stay unread
  // on Ada's device although it was written before the tablet spoke up.
  test("that read a chat while it was away speaks only for what it had", async () => {
    const { ada, bob, chatId, tablet, unreadOn } = await unreadOnTwo();
    await tablet.goOffline();
    await say(bob, ada, "Call me!");
    await eventually(unreadOn(ada)).toBe(2);

    // The tablet's own text is dated after "Call me!". Read as a sign that all before it was seen,
    // it would wrongly clear that message too.
    await tablet.sendText({ to: bob.userNumber, text: "Later" });
    tablet.markRead(chatId);
    const untold = async () =>
      JSON.stringify(await tablet.dbService.getPendingSocketEvents(ada.userNumber));
    await eventually(untold).toContain(EMsgTypes.messageSeen);
    await tablet.goOnline();
    await eventually(unreadOn(ada)).toBe(1);
    await eventually(() => rowsOn(ada, chatId)).toContain("Later");
    // Counts once more after "Later" has arrived, since its arrival could have cleared the count
    // that was right a moment before.
    expect(await unreadOn(ada)()).toBe(1);
  });

  test("has read what the first answered without opening the chat", async () => {
    const { ada, bob, tablet, unreadOn } = await unreadOnTwo();
    await ada.messagesService.sendMessage(bob, "Yes");
    for (const phone of [ada, tablet]) await eventually(unreadOn(phone)).toBe(0);
  });

  test("tells what was read on it, however long it had no line", async () => {
    const { ada, chatId, tablet, unreadOn } = await unreadOnTwo();
    await tablet.goOffline();
    tablet.markRead(chatId);
    const { getPendingSocketEvents, deletePendingSocketEvent, addPendingsocketEvents } =
      tablet.dbService;
    const untold = async () => JSON.stringify(await getPendingSocketEvents());
    await eventually(untold).toContain(EMsgTypes.messageSeen);
    // Puts each waiting event back as if it had been queued three days earlier. The id is left
    // out, as the event is stored as a new row.
    for (const { id, ...event } of await getPendingSocketEvents()) {
      await deletePendingSocketEvent(id);
      await addPendingsocketEvents({ ...event, dateAdded: event.dateAdded - 3 * 86_400_000 });
    }
    await tablet.goOnline();
    await eventually(unreadOn(ada)).toBe(0);
  });

  test("accepts a request along with the first", async () => {
    const [ada, eve] = [await open("Ada"), await open("Eve")];
    await ada.apiService.updateUser({ allowMessages: ECALLSTATES.ALLOW_CONTACT_REQ });
    const tablet = await linkDevice(ada);
    const { conversationId: chatId } = await say(eve, ada, "Hi");
    for (const phone of [ada, tablet]) {
      await eventually(() => chatOn(phone, chatId)).toMatchObject({ isSpam: true });
    }
    await ada.messagesService.notASpam(chatId, eve.userNumber);
    await eventually(() => chatOn(tablet, chatId)).toMatchObject({ isSpam: false });
  });

  test.each([
    ["knew him before", false],
    ["has heard so from the server", true],
  ])(
    "takes a request for accepted once its sender is a contact, though it %s",
    async (_, isKnown) => {
      const [ada, eve] = [await open("Ada"), await open("Eve")];
      await ada.apiService.updateUser({ allowMessages: ECALLSTATES.ALLOW_CONTACT_REQ });
      const { conversationId: chatId } = await say(eve, ada, "Hi");
      await eventually(() => chatOn(ada, chatId)).toMatchObject({ isSpam: true });
      await ada.dbService.getAllMyFriendsAndStoreInMemory();
      const { userNumber } = eve;
      await ada.apiService.addFriend({ friendNumber: userNumber, friendName: "Eve" });
      // Stores the server's contact before the event comes. repeatFriendAction then finds that he
      // was a contact already and skips addContact, but must still accept the request, or the chat
      // would stay marked as spam.
      if (isKnown) await ada.getChangedFriend(userNumber);
      const content = JSON.stringify({ eventType: "added", userNumber, whatsMyName: "Eve" });
      const created = String(Date.now());
      const event = { type: "friendAction", created, conversationId: "own", message: { content } };
      await ada.messagesService.processUpdateUserSetting(event);
      expect(await chatOn(ada, chatId)).toMatchObject({ isSpam: false });
    },
  );

  // Wherever the tablet stands, it must end up empty and concealed. The clock that runs ahead
  // leaves an opening dated an hour after the wipe, which mustn't pass for the owner having typed
  // the real PIN since.
  test.each([
    { pin: "real", isConcealing: false, clockAheadBy: 0 },
    { pin: "real, by a wrong clock,", isConcealing: false, clockAheadBy: 3_600_000 },
    { pin: "decoy", isConcealing: true, clockAheadBy: 0 },
  ])("is wiped by the first one's reverse PIN when its $pin one was entered", async (entered) => {
    const { ada, chatId } = await chattingPair();
    const tablet = await linkDevice(ada);
    expect(await chatOn(tablet, chatId)).not.toBeNull();
    if (entered.clockAheadBy) {
      tablet.globalState.timeOffsetInMiliSeconds += entered.clockAheadBy;
      tablet.openChats(ada.userNumber, ada.pin);
      tablet.globalState.timeOffsetInMiliSeconds -= entered.clockAheadBy;
    }
    tablet.globalState.reversPinEnabled = entered.isConcealing;

    const message = ada.controlMessage({ type: EMsgTypes.reversePinTriggered });
    ada.socketService.emitSocketEvent(EScoketEvents.REVERSE_PIN_TRIGGERED, {
      friends: [],
      message,
    });
    await eventually(() => tablet.dbService.getAllConversations()).toEqual([]);
    expect(tablet.globalState.reversPinEnabled).toBe(true);
  });

  // Two questions about single chats are held open across the wipe. Neither answer may bring back
  // a chat that the wipe has already dealt with.
  test("gets no chat back about which it was just asking when the first one's reverse PIN came", async () => {
    const ada = await open("Ada");
    const tablet = await linkDevice(ada);
    await tablet.goOffline();
    // All but the newest five are only named.
    for (let index = 0; index < 7; index++) {
      const stranger = String(840_000_000 + index);
      server.store.accounts.create(stranger, ada.publicKey, { userName: "Stranger" });
      server.store.conversations.open(stranger, ada.userNumber);
    }
    let goOn = () => {};
    const wiped = new Promise<void>((resolve) => {
      goOn = resolve;
    });
    const { getSignleConversations } = tablet.apiService;
    const asking = vi.spyOn(tablet.apiService, "getSignleConversations");
    // The first question reaches the server only after the wipe, while the second is answered
    // before it and handed over afterwards. So both a fresh answer and a stale one are covered.
    const answeredLate = async (id: string) => wiped.then(() => getSignleConversations(id));
    asking.mockImplementationOnce(answeredLate).mockImplementationOnce(async (id) => {
      const answer = await getSignleConversations(id);
      await wiped;
      return answer;
    });
    await tablet.goOnline();
    await tablet.transport.conversationsMerged();
    await eventually(async () => asking.mock.calls).toHaveLength(2);
    // Seven chats were opened and five have come complete; the other two are the ones whose
    // answers are being held back.
    expect(await tablet.dbService.getAllConversations()).toHaveLength(5);

    const message = ada.controlMessage({ type: EMsgTypes.reversePinTriggered });
    ada.socketService.emitSocketEvent(EScoketEvents.REVERSE_PIN_TRIGGERED, {
      friends: [],
      message,
    });
    // The answers are let go only when the wipe has emptied the list, so that a chat found at the
    // end must have been stored after it.
    await eventually(() => tablet.dbService.getAllConversations()).toEqual([]);
    await allTold(ada);
    goOn();
    await tablet.transportPorts.earlierTurnsEnded();
    expect(await tablet.dbService.getAllConversations()).toEqual([]);
  });

  // The word of the wipe waits while the owner opens the tablet with the real PIN. wasOpenedSince
  // then sends it through eraseInView: what is older than the wipe goes, what is newer stays, and
  // the screens aren't concealed.
  test("hears late of a reverse PIN, and stays open to its owner, who has typed the real one since", async () => {
    const { ada, bob, chatId } = await chattingPair();
    const tablet = await linkDevice(ada);
    const { draft, sentTexts } = tablet.prefs;
    draft.of(chatId, ada.userNumber).set({ value: "From before" });
    await tablet.goOffline();
    const message = ada.controlMessage({ type: EMsgTypes.reversePinTriggered });
    ada.socketService.emitSocketEvent(EScoketEvents.REVERSE_PIN_TRIGGERED, {
      friends: [],
      message,
    });
    await eventually(() => waitingFor(tablet)).not.toEqual([]);
    // What has the very stamp of the wipe belongs to it.
    await delay(10);
    tablet.openChats(ada.userNumber, ada.pin);
    const texts = { left: { value: "Written since" } };
    sentTexts.of(chatId, ada.userNumber).set({ texts });
    await tablet.sendText({ to: bob.userNumber, text: "Are you there?" });
    await tablet.goOnline();
    await eventually(() => rowsOn(tablet, chatId)).toEqual(["Are you there?"]);
    await eventually(() => waitingFor(tablet)).toEqual([]);
    expect(tablet.globalState.reversPinEnabled).toBe(false);
    // The draft was stored before the wipe and goes with it. The texts in sentTexts were set after
    // it and stay, so the chat's unsent things are judged by their dates and not dropped as a
    // whole.
    expect(draft.of(chatId, ada.userNumber).isStored()).toBe(false);
    expect(sentTexts.of(chatId, ada.userNumber).get()).toMatchObject({ texts });
  });
});

test("another account's badge counts what is unread here and on the server, and only a rise is news", async () => {
  const ada = await open("Ada");
  const userNumber = "222222222";
  await ada.dbService.addRemeberAccount({ userNumber, userName: "Work" });
  const unread = { conversationId: "chat", created: "1", time: "1", type: "text", content: "hi" };
  await ada.dbService.addMessage(unread, { account: userNumber });

  // One message is unread here, so the badge goes to 5, then 2, then 3. The rise to 5 is news, the
  // fall to 2 leaves the badge as seen, and the rise to 3 is news again.
  for (const [count, isCountSeen] of [
    [4, false],
    [1, true],
    [2, false],
  ] as const) {
    await ada.messagesService.processRememberedAccountCount({ message: [{ userNumber, count }] });
    const shown = { unreadCount: count + 1, isCountSeen };
    expect(await ada.dbService.getRememberAccount(userNumber)).toMatchObject(shown);
    // Each round starts from a badge that has been seen, without which the fall to 2 couldn't show
    // that it leaves this alone.
    await ada.dbService.updateRememberAccountCountSeen();
  }
});
