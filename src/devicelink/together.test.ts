/*
 * Runs whole phones against a test server to check that two devices of one account agree on chats,
 * settings and what has been read. Ada's phone and her laptop are the pair under test, Ben is the
 * friend who writes to both, and Cleo serves as somebody new. Most steps act on one device and
 * then poll the other, since changes arrive in their own time. Taking a device offline and back
 * tries the same changes when they come late or cross each other.
 */
import type { TestServer } from "@testing/network/server";
import { allTold, caughtUp, chatOf, eventually, say, sendByHand } from "@testing/phones/chatting";
import { historyOn, joinWhenInvited, sayIn } from "@testing/phones/grouping";
import { type LinkingPhone, link, loadLinking, openBlank } from "@testing/phones/linking";
import { befriend, openMessenger, openServer } from "@testing/phones/messenger";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { delay } from "@/core/async/deadline";
import { locate } from "@/messaging/media/address";
import { EMsgTypes } from "@/wire/enums";
import { type MessageRecord, mediaPathsOf } from "@/wire/records/message";

/**
 * Built anew before each test, so no test sees what another has left behind.
 */
let server: TestServer;
let ada: LinkingPhone;
let ben: LinkingPhone;
let cleo: LinkingPhone;
let laptop: LinkingPhone;
let pair: string;
let group: string;

const open = (name: string) => openMessenger(server, name, { load: loadLinking });

// The order matters: the friendship, the group and a first message in either chat exist before the
// laptop is linked. The laptop can thus have "before" only from the link, and many expected lists
// begin with it.
beforeEach(async () => {
  server = await openServer();
  ada = await open("Ada");
  ben = await open("Ben");
  cleo = await open("Cleo");
  await befriend(ada, ben);
  await say(ada, ben, "before");
  group = (await ada.groupActions.create({ name: "Rowing", members: [ben.userNumber] })).groupId;
  await joinWhenInvited(ben, group);
  await sayIn(group, ada, "before");
  laptop = await link(ada, await openBlank(server));
  // The account is the same on Ada's phone and the laptop, so this one id serves for both devices,
  // and the tests look the chat up on Ben's phone with it too.
  pair = chatOf(ada, ben);
});

/**
 * Phones have databases of their own, so a message that one of them sent must be looked up again
 * on another before its row there can be used.
 */
const rowOn = (phone: LinkingPhone, message: MessageRecord) =>
  phone.dbService.getMessagebyCreated(message);

/**
 * Each text with its reactions. Where a phone was away, nothing tells of a message that came and
 * went.
 */
async function textsOn(phone: LinkingPhone, chatId: string): Promise<string[]> {
  const rows = await historyOn(phone, chatId);
  // The order of the history is kept, so comparing with a list checks the order as well. Other
  // kinds of message, such as pictures and lock notices, are left out. A text with one reaction
  // reads "Hi, Monday + like".
  return rows
    .filter(({ isMsgDeleted, type }) => !isMsgDeleted && type === EMsgTypes.text)
    .map(({ content, reactions }) => [content, ...Object.keys(reactions)].join(" + "));
}

/** Both devices show the same after these runs of `chatOn`. */
async function expectSame(...days: string[]): Promise<void> {
  // What chatOn should leave behind: the edited greeting and Ben's answer, and nothing of the
  // erased texts. In the pair the like sits on his answer, in the group on a message of the
  // device's own. Two days give five entries in the pair, "before" included.
  const inPair = days.flatMap((day) => [`Hello, ${day}`, `Hi, ${day} + like`]);
  const inGroup = days.flatMap((day) => [`Hello, ${day}`, `liked, ${day} + like`, `Hi, ${day}`]);
  for (const phone of [ada, laptop]) {
    await eventually(() => textsOn(phone, pair)).toEqual(["before", ...inPair]);
    await eventually(() => textsOn(phone, group)).toEqual(["before", ...inGroup]);
  }
}

/** One of the account's devices does all that is done in chats, and Ben answers. */
async function chatOn(device: LinkingPhone, day: string): Promise<void> {
  const friend = (await device.dbService.getFriendByNumber(ben.userNumber)) ?? undefined;
  const route = { account: device.userNumber, chatId: pair };
  // The misspelt text is sent first and then corrected, so an edit that gets lost shows up as
  // "Helo" in the comparison.
  await device.addEditMessage(await say(device, ben, `Helo, ${day}`), `Hello, ${day}`);
  await device.eraseForEveryone(route, [(await say(device, ben, `for nobody, ${day}`)).created]);
  await device.eraseForMe(route, [(await say(device, ben, `not for me, ${day}`)).created]);
  // What he answers to stands above his answer, though the phones' clocks differ a little.
  await caughtUp(server, ben);
  const answer = await say(ben, device, `Hi, ${day}`);
  await eventually(() => rowOn(device, answer)).toMatchObject({ isMine: false });
  // The reaction needs the device's own row, where the answer isn't its own; the record that say
  // returned comes from Ben's side.
  const received = await rowOn(device, answer);
  if (received) await device.setOwnReaction(received, "like", friend);

  // The same round in the group, except that the like goes to a message of the device's own, so
  // that reactions to both kinds are covered.
  const { edit, eraseForEveryone, eraseForMe } = device.groupActions;
  await edit(await sayIn(group, device, `Helo, ${day}`), `Hello, ${day}`);
  await eraseForEveryone(group, [await sayIn(group, device, `for nobody, ${day}`)]);
  await eraseForMe(group, [await sayIn(group, device, `not for me, ${day}`)]);
  await device.setOwnReaction(await sayIn(group, device, `liked, ${day}`), "like");
  await caughtUp(server, ben);
  const last = await sayIn(group, ben, `Hi, ${day}`);
  // Waits for the answer to arrive, so that a device taken offline next has the whole day behind
  // it.
  await eventually(() => rowOn(device, last)).toMatchObject({ isMine: false });
}

test("what is done on one device shows on the other, also after either was away", async () => {
  await chatOn(laptop, "Monday");
  await expectSame("Monday");
  // The laptop misses Tuesday and Ada's phone misses Wednesday, so each must catch up on the
  // other's edits, erasures and reactions. The lists keep the earlier days, to show that catching
  // up disturbs nothing older.
  await laptop.goOffline();
  await chatOn(ada, "Tuesday");
  await laptop.goOnline();
  await expectSame("Monday", "Tuesday");
  await ada.goOffline();
  await chatOn(laptop, "Wednesday");
  await ada.goOnline();
  await expectSame("Monday", "Tuesday", "Wednesday");
});

test("a device that was off for a week follows new keys, what has run out and what has gone", async () => {
  let daysLater = 0;
  // Taken before the spy is set, or the mock would end up calling itself. Raising daysLater moves
  // Date.now alone, by 259,200,000 ms for 3 days; timers run on as usual.
  const now = Date.now.bind(Date);
  const clock = vi.spyOn(Date, "now").mockImplementation(() => now() + daysLater * 86_400_000);
  onTestFinished(() => clock.mockRestore());
  for (const phone of [ada, ben, laptop]) phone.watchExpiry();
  await ben.sendText({ to: ada.userNumber, text: "brief", disappearsAfter: 86_400 });
  for (const phone of [ada, laptop]) {
    await eventually(() => textsOn(phone, pair)).toEqual(["before", "brief"]);
  }
  const brief = (await historyOn(ada, pair)).find(({ content }) => content === "brief");
  if (brief) await ada.startClock(brief);
  // Both waits come before the laptop goes offline, so that the clock started on "brief" is dealt
  // with and not left for its return.
  await allTold(ada);
  await caughtUp(server, laptop);
  await laptop.goOffline();
  // Written offline on the first day and sent only after the week, yet all three phones must have
  // it in the end.
  await laptop.sendText({ to: ben.userNumber, text: "before the week" });

  daysLater = 3;
  await ben.initKeyChangeProcessV2();
  await say(ben, ada, "with a new key");
  await sayIn(group, ben, "with a new key");
  // Erased on Ada's side alone, so the laptop must not show it later while Ben keeps it.
  await ada.eraseForMe({ account: ada.userNumber, chatId: pair }, [
    (await say(ada, ben, "gone")).created,
  ]);
  await ada.groupActions.removeMember(group, ben.userNumber);
  await sayIn(group, ada, "without Ben");
  // The sweep runs with the clock at day 8, when what was sent on day 3 is five days old, and
  // before the laptop has fetched any of it.
  daysLater = 8;
  server.store.sweep();
  await laptop.goOnline();
  await say(laptop, ben, "back");
  for (const phone of [ada, ben, laptop]) {
    // Compared as sets, since a message that was held back for a week needn't stand in the same
    // place on each phone. "brief" is missing from every expected list, as it has run out.
    const texts = async () => new Set(await textsOn(phone, pair));
    const own = phone === ben ? ["gone"] : [];
    const left = ["before", "before the week", "with a new key", "back", ...own];
    await eventually(texts).toEqual(new Set(left));
  }
  await sayIn(group, laptop, "back");
  // Ben is left out here because he was removed. His text from before the removal stays, and this
  // time the order counts.
  for (const phone of [ada, laptop]) {
    const left = ["before", "with a new key", "without Ben", "back"];
    await eventually(() => textsOn(phone, group)).toEqual(left);
  }
});

test("the first note to self lists its chat on the other device too", async () => {
  const notes = chatOf(ada, ada);
  await laptop.sendText({ to: ada.userNumber, text: "milk" });
  await eventually(() => textsOn(ada, notes)).toEqual(["milk"]);
  // The chat needs a row of its own, besides the message, to be listed.
  await eventually(() => ada.dbService.getConversationsbyId(notes)).not.toBeNull();
});

test("a note to self that is written without a line reaches the other device later", async () => {
  // Neither sending nor coming back is followed by a second try from the test, so the note has to
  // go out by itself.
  await laptop.goOffline();
  await laptop.sendText({ to: ada.userNumber, text: "milk" });
  await laptop.goOnline();
  await eventually(() => textsOn(ada, chatOf(ada, ada))).toEqual(["milk"]);
});

test("all notes to self that are erased on one device go from the other, and none is lost that was still on its way", async () => {
  const notes = chatOf(ada, ada);
  const write = (from: LinkingPhone, text: string) => from.sendText({ to: ada.userNumber, text });
  const isListedOn = async (phone: LinkingPhone) =>
    (await phone.dbService.getConversationsbyId(notes)) !== null;
  // Both directions are tried. A round must end with the chat gone from both devices, or its notes
  // would turn up in the lists of the next round.
  for (const [here, there] of [
    [ada, laptop],
    [laptop, ada],
  ] as const) {
    await write(here, "milk");
    await eventually(() => textsOn(there, notes)).toEqual(["milk"]);
    await write(there, "eggs");
    await eventually(() => textsOn(here, notes)).toEqual(["milk", "eggs"]);
    // First case: the other device is away during the erasure. It must lose "milk" and "eggs",
    // which it has, and must not be left with "salt", which it never saw while online.
    await there.goOffline();
    await write(here, "salt");
    await here.eraseChatForMe(notes);
    await there.goOnline();
    for (const phone of [here, there]) await eventually(() => isListedOn(phone)).toBe(false);
    expect(await textsOn(there, notes)).toEqual([]);

    // Second case: "unseen" is written offline, so the erasing device can't know of it. It
    // survives on both, while "later", which was there to be erased, goes.
    await there.goOffline();
    await write(there, "unseen");
    await write(here, "later");
    await here.eraseChatForMe(notes);
    await there.goOnline();
    for (const phone of [here, there]) {
      await eventually(() => textsOn(phone, notes)).toEqual(["unseen"]);
    }
    await here.eraseChatForMe(notes);
    for (const phone of [here, there]) await eventually(() => isListedOn(phone)).toBe(false);

    // Third case: now the erasing device is the one that is offline. "also unseen" reaches the
    // server without its knowledge and must survive, "never there" is written and erased offline,
    // and "since" comes after the erasure and stays.
    await here.goOffline();
    await write(there, "also unseen");
    await allTold(there);
    await write(here, "never there");
    await here.eraseChatForMe(notes);
    await write(here, "since");
    await here.goOnline();
    for (const phone of [here, there]) {
      await eventually(() => textsOn(phone, notes)).toEqual(["also unseen", "since"]);
    }
    await here.eraseChatForMe(notes);
    for (const phone of [here, there]) await eventually(() => isListedOn(phone)).toBe(false);
  }
});

test("a chat that is erased on one device takes nothing that the other has yet to send", async () => {
  // The laptop's text exists nowhere else when Ada's phone erases the chat. Ben still gets it and
  // keeps his "before", as the erasure is for Ada's account alone; the laptop loses "before" and
  // keeps its own text.
  await laptop.goOffline();
  await laptop.sendText({ to: ben.userNumber, text: "on its way" });
  await ada.eraseChatForMe(pair);
  await laptop.goOnline();
  await eventually(() => textsOn(ben, pair)).toEqual(["before", "on its way"]);
  await eventually(() => textsOn(laptop, pair)).toEqual(["on its way"]);
});

test("what is opened once on one device is gone from the other, and disappears from both", async () => {
  // The timer is set on the laptop and expected on the phone, which shows that a chat's timer
  // travels as well.
  await laptop.setChatTimer({ account: ada.userNumber, chatId: pair }, 3600);
  await eventually(() => ada.dbService.getConversationsbyId(pair)).toMatchObject({
    bubbleMessageTimer: 3600,
  });
  for (const chatId of [pair, group]) {
    await ben.device.files.write("/cache/picture.jpg", new Uint8Array(5000));
    const type = EMsgTypes.image;
    const sent = await ben.sendMedia({
      ...{ chatId, type, paths: ["/cache/picture.jpg"], viewOnce: true, disappearsAfter: 3600 },
    });
    const { message } = sent;
    // The message is made before its upload is over; this waits for the outcome of the sending.
    expect(await sent.sent).toBe(true);
    for (const phone of [ada, laptop]) await eventually(() => rowOn(phone, message)).toBeTruthy();
    const row = await rowOn(ada, message);
    // The file's id on the server and its path on Ada's phone are noted now, because opening the
    // picture empties the content they are read from.
    const { id = "" } = locate(mediaPathsOf(row ?? message)[0] ?? "") ?? {};
    const path = `/documents/${JSON.parse((row && (await ada.downloadMedia(row)))?.content ?? "").path}`;
    expect(await ada.device.files.exists(path)).toBe(true);

    // Opened on the laptop alone. Ada's phone must mark its row as viewed, empty the content and
    // delete the file it had already downloaded.
    laptop.emitViewOnceOpened(chatId, ben.userNumber, message.created);
    await eventually(() => rowOn(ada, message)).toMatchObject({
      metaData: { viewOnceViewed: true },
      content: JSON.stringify({ path: "", text: "" }),
    });
    await eventually(() => ada.device.files.exists(path)).toBe(false);
    // The server doesn't keep it for a device that may be away for weeks.
    await eventually(() => server.store.files.find(id)).toBeNull();
    // What follows, the start of the clock on a message once it is seen, is checked in the pair
    // only.
    if (chatId === group) continue;
    laptop.emitMessageBubbleMessageSeenTime(ben.userNumber, message.created);
    await eventually(() => rowOn(ada, message)).toMatchObject({
      isBubbleMsgSeen: true,
      bubbleMessageAddedTime: expect.stringMatching(/^\d+$/),
    });
  }
});

test("a chat's locks and the screenshot settings are the same on both, also after either was away", async () => {
  const [a, b] = [ada.userNumber, ben.userNumber];
  // Hides the outer chatOn within this test: here the name reads the pair's conversation row and
  // sends nothing.
  const chatOn = (phone: LinkingPhone) => phone.dbService.getConversationsbyId(pair);
  const settingsOn = (phone: LinkingPhone) => phone.dbService.getScreenshotSettings();
  const everyone = { mode: "BLOCK_EVERYONE", excludedNumbers: [], specificNumbers: [] } as const;
  const nobody = { ...everyone, mode: "OFF" } as const;
  // Of two changes the one that reaches the server last holds.
  const hasTold = (phone: LinkingPhone) =>
    eventually(() => phone.hasUnsentScreenshotSettings(a)).toBe(false);

  await laptop.setOfflineLock(b, true);
  await laptop.saveScreenshotPolicy(everyone);
  await laptop.saveBlockUponScreenshot([b]);
  await eventually(() => settingsOn(ada)).toEqual({ ...everyone, blockUponNumbers: [b] });
  // The locks are kept by the number of whoever set them, so both devices write under the same key
  // a.
  await eventually(() => chatOn(ada)).toMatchObject({
    offlineLocked: true,
    offlineLockedBy: a,
    enableChatLock: { [a]: true },
    blockUponSsFor: { [a]: true },
  });

  await hasTold(laptop);
  // Everything is told before the line is cut, so the lock set next is the only thing the laptop
  // still has to send.
  await laptop.goOffline();
  await laptop.setOfflineLock(b, true);
  // Puts a little time between the two changes, so that Ada's unlocking is clearly the later one.
  // The laptop's lock reaches the others after it and must not win.
  await delay(5);
  await ada.setOfflineLock(b, false);
  await ada.saveBlockUponScreenshot([]);
  await ada.saveScreenshotPolicy(nobody);
  await eventually(() => chatOn(ben)).toMatchObject({ enableChatLock: { [a]: false } });
  await laptop.goOnline();
  await eventually(() => settingsOn(laptop)).toEqual({ ...nobody, blockUponNumbers: [] });
  const unlocked = {
    offlineLocked: false,
    enableChatLock: { [a]: false },
    blockUponSsFor: { [a]: false },
  };
  await eventually(() => chatOn(laptop)).toMatchObject(unlocked);
  const notices = async () =>
    (await ben.dbService.getMessagebyChatId(pair)).filter(
      ({ type }) => type === EMsgTypes.offlineLock,
    );
  // Three calls of setOfflineLock give three notices. The late one is still told to Ben, although
  // it no longer changes the lock.
  await eventually(notices).toHaveLength(3);
  // The state is already unlocked, so a check that polls would pass at once. Catching up first
  // makes sure that the late lock has been handled and has changed nothing.
  for (const phone of [laptop, ben]) {
    await caughtUp(server, phone);
    expect(await chatOn(phone)).toMatchObject({ offlineLocked: false });
  }

  // Back online, the laptop is greeted with the locks from before, and with what Ada's phone chose
  // before it.
  await laptop.goOffline();
  await ada.saveScreenshotPolicy(everyone);
  await ada.saveBlockUponScreenshot([cleo.userNumber]);
  await hasTold(ada);
  // Chosen offline after Ada's phone has told its own choice, so it reaches the server last. The
  // end result mixes the two: the policy from the phone, and the list with Ben in place of Cleo
  // from the laptop.
  await laptop.saveBlockUponScreenshot([b]);
  await laptop.goOnline();
  const locked = { enableChatLock: { [a]: true }, blockUponSsFor: { [a]: true } };
  await eventually(() => chatOn(ben)).toMatchObject(locked);
  // The greeting carries older locks, so the laptop's row is checked after that merge and not
  // before.
  await laptop.conversationsMerged();
  await eventually(() => chatOn(laptop)).toMatchObject(locked);
  await caughtUp(server, laptop);
  for (const phone of [ada, laptop]) {
    await eventually(() => settingsOn(phone)).toEqual({ ...everyone, blockUponNumbers: [b] });
  }
});

test("an older choice about screenshots that is told late changes no chat", async () => {
  const everyone = { mode: "BLOCK_EVERYONE", excludedNumbers: [], specificNumbers: [] } as const;
  await laptop.goOffline();
  await laptop.saveScreenshotPolicy(everyone);
  await ada.saveScreenshotPolicy({ ...everyone, mode: "OFF" });
  await laptop.goOnline();
  await laptop.conversationsMerged();
  // Neither device may have anything left to send, and all phones must have caught up, before the
  // chats are read. Otherwise the unlocked state could be found before the late choice had
  // arrived.
  for (const device of [laptop, ada]) {
    await eventually(() => device.hasUnsentScreenshotSettings(ada.userNumber)).toBe(false);
  }
  for (const phone of [laptop, ada, ben]) await caughtUp(server, phone);
  for (const phone of [laptop, ada, ben]) {
    const chat = () => phone.dbService.getConversationsbyId(pair);
    await eventually(chat).toMatchObject({ enableChatLock: { [ada.userNumber]: false } });
  }
});

test("people, groups, pictures and what has been read are the same on both", async () => {
  const inPair = await say(ben, ada, "unread");
  // Written before the first message, and held up by Ben's line.
  const times = { created: String(Number(inPair.created) - 60_000), time: String(Date.now()) };
  // Its created time is one minute before that of "unread" although it arrives later, so marking
  // the chat as read must also cover a message that slips in above the newest.
  await sendByHand(ben, ada, { type: EMsgTypes.text, sealed: "unread too", ...times });
  for (const message of [inPair, await sayIn(group, ben, "unread")]) {
    const { conversationId: chatId } = message;
    const unreadOn = (phone: LinkingPhone) =>
      phone.dbService.getUnreadConversationCountById(chatId);
    // The pair holds two unread messages by now and the group one. These are lower bounds, so
    // other rows that count as unread don't break the test.
    const fewest = chatId === pair ? 2 : 1;
    for (const phone of [ada, laptop]) {
      await eventually(() => unreadOn(phone)).toBeGreaterThanOrEqual(fewest);
    }
    expect(await rowOn(ada, message)).toMatchObject({ renderTime: false });
    // Read on the laptop, and the count on Ada's phone must fall to 0 with nothing done there.
    laptop.markRead(chatId);
    await eventually(() => unreadOn(ada)).toBe(0);
  }
  // With everybody here, the server has no use for what it keeps for absent members.
  await eventually(() => server.store.groupPosts.hasWaiting(ada.userNumber, group)).toBe(false);

  const dotOn = (phone: LinkingPhone) =>
    phone.dbService.getLastMessageForChatInPreferences(pair)?.dotBadge;
  const liked = await say(ada, ben, "Like this");
  await eventually(() => rowOn(ben, liked)).toBeTruthy();
  const friend = (await ben.dbService.getFriendByNumber(ada.userNumber)) ?? undefined;
  // The record comes from Ada's side, where the message is her own; for Ben it isn't, so the flag
  // is turned before he reacts.
  await ben.setOwnReaction({ ...liked, isMine: false }, "like", friend);
  for (const phone of [ada, laptop]) await eventually(() => dotOn(phone)).toBe(true);
  laptop.markRead(pair);
  await eventually(() => dotOn(ada)).toBe(false);

  // All of these come into an open chat: one as it is written, two that had waited, and a reaction.
  ada.chatInFront.set(pair);
  const unreadOnLaptop = () => laptop.dbService.getUnreadConversationCountById(pair);
  // Waits for the laptop to have the text, so the counts that follow are taken after it has
  // arrived.
  const hears = async (text: string) =>
    eventually(() => textsOn(laptop, pair)).toContain((await say(ben, ada, text)).content);
  await hears("while she reads");
  // Ada has the chat open on her phone, and that alone must clear the laptop's count.
  await eventually(unreadOnLaptop).toBe(0);
  await ada.goOffline();
  for (const text of ["in a tunnel", "still there"]) await hears(text);
  // With the phone offline nobody is reading, so both texts stay unread on the laptop until the
  // phone returns to the open chat.
  await eventually(unreadOnLaptop).toBe(2);
  await ada.goOnline();
  await eventually(unreadOnLaptop).toBe(0);
  await ben.setOwnReaction({ ...liked, isMine: false }, "heart", friend);
  await eventually(() => rowOn(laptop, liked)).toMatchObject({ reactions: { heart: {} } });
  // The dot was already off before this reaction, so the check means something only once the
  // laptop has dealt with it.
  await caughtUp(server, laptop);
  await eventually(() => dotOn(laptop)).toBe(false);
  ada.chatInFront.set("");

  // Random bytes, so that equality at the end can't come from a fixed or empty file. Ada's two
  // devices both fetch the picture from whichever phone sent it, their own account included.
  const picture = crypto.getRandomValues(new Uint8Array(5000));
  for (const from of [ada, laptop, ben]) {
    const path = "/cache/picture.jpg";
    await from.device.files.write(path, picture);
    const sent = await from.sendMedia({ chatId: pair, type: EMsgTypes.image, paths: [path] });
    expect(await sent.sent).toBe(true);
    for (const phone of [ada, laptop]) {
      await eventually(() => rowOn(phone, sent.message)).toBeTruthy();
      const row = await rowOn(phone, sent.message);
      const fetched = row && (await phone.downloadMedia(row));
      const file = JSON.parse(fetched?.content ?? "").path;
      const blob = await phone.device.files.read(`/documents/${file}`);
      expect(new Uint8Array(await blob.arrayBuffer())).toEqual(picture);
    }
  }

  const contactOn = (phone: LinkingPhone, { userNumber }: LinkingPhone) =>
    phone.dbService.getFriendByNumber(userNumber);
  // One change in each direction: the contact is saved on the phone and seen on the laptop, the
  // block is set on the laptop and seen on the phone. Ben is blocked this late because the
  // remaining steps no longer need him.
  await ada.saveContact(cleo.userNumber, "Cleo");
  await eventually(() => contactOn(laptop, cleo)).toMatchObject({
    isInMyContacts: true,
    userName: "Cleo",
  });
  await laptop.messagesService.justBlockUser(ben);
  await eventually(() => contactOn(ada, ben)).toMatchObject({ isBlockedByMe: true });

  // The group is made on the laptop and only Cleo is invited and joins. Ada's phone must have it
  // through the account, with the texts of both in order.
  const { groupId } = await laptop.groupActions.create({ name: "Tea", members: [cleo.userNumber] });
  await joinWhenInvited(cleo, groupId);
  await sayIn(groupId, cleo, "Milk?");
  await sayIn(groupId, laptop, "No");
  for (const phone of [ada, laptop]) {
    await eventually(() => textsOn(phone, groupId)).toEqual(["Milk?", "No"]);
  }
});
