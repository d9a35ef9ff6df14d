/*
 * Tests the screenshot lock, the offline lock and the screenshot notice on two simulated phones,
 * Ada's and Ben's, joined by a test server. Each test begins with chatting, which opens the chat
 * on both sides and, if asked, lets Ada's wish to block upon screenshots reach Ben first. The
 * steps then drive a phone's device, line or handlers, and the outcome is read from places such as
 * the open chats, the phones' databases and the server's store. As messages travel asynchronously,
 * many checks poll with eventually; a plain expect stands where the state must hold already.
 */
import { allTold, caughtUp, chatOf, eventually } from "@testing/phones/chatting";
import { openFriends, openServer } from "@testing/phones/messenger";
import { loadChats, openChatWith } from "@testing/phones/openChats";
import { expect, onTestFinished, test, vi } from "vitest";
import { delay } from "@/core/async/deadline";
import { EMsgTypes } from "@/wire/enums";
import { memberFlagsFrom } from "@/wire/records/conversation";
import { messageFrom } from "@/wire/records/message";
import type { PairState } from "../state";

/**
 * Merges the exports of these modules into one object for openFriends, which is why the tests call
 * handlers such as handleUnlockConversation straight on ada or ben.
 */
async function load() {
  return {
    ...(await loadChats()),
    ...(await import("./unblocking")),
    ...(await import("../../session/liveEvents")),
    ...(await import("@/messaging/control/chats/erasing")),
    ...(await import("@/messaging/send/edit")),
    ...(await import("@/messaging/send/erase")),
    ...(await import("@/core/state/socket")),
    ...(await import("@/services/chat/closedChat")),
    ...(await import("@/services/contacts/offlineLock")),
    ...(await import("@/ui/shell/modals/modalState")),
  };
}

/** Two open chats, in which Ada has written. */
async function chatting({ adaBlocks }: { adaBlocks: boolean }) {
  const server = await openServer();
  const { ada, ben } = await openFriends(server, { load });
  if (adaBlocks) await ada.dbService.saveBlockUponSsNumbers([ben.userNumber]);
  const [adas, bens] = [await openChatWith(ada, ben), await openChatWith(ben, ada)];
  await adas.send("Between us");
  await eventually(bens.texts).toContain("Between us");
  // Without this wait a test could take its screenshot before Ben's phone knows of the wish, and
  // applyLocalChatLockOnScreenShot would return without locking.
  if (adaBlocks) {
    const types = () => bens.get().messages.map(({ type }) => type);
    await eventually(types).toContain(EMsgTypes.screenShotProtection);
    await caughtUp(server, ben);
  }

  // Gives back a reader, not a value, so that eventually can call it anew on each poll. It looks
  // up Ben's entries in whichever chat is passed: lockOf(adas) is Ada's view of Ben's lock. A
  // missing entry counts as unlocked, or as 0 requests.
  const lockOf = (chat: { get(): PairState }) => () => ({
    isLocked: chat.get().chat.chatLockedFor[ben.userNumber] ?? false,
    requests: chat.get().chat.ssUnblockRequestFor[ben.userNumber] ?? 0,
  });
  return { server, ada, ben, adas, bens, lockOf };
}

const screenshotsIn = (chat: { get(): PairState }) => () =>
  chat.get().messages.filter(({ type }) => type === EMsgTypes.screenShot);

test("a screenshot locks its taker out until the partner lifts the lock", async () => {
  const { ada, ben, adas, bens, lockOf } = await chatting({ adaBlocks: true });
  // The spy calls through, so the locks are still stored while the calls are recorded.
  const merges = vi.spyOn(ben.dbService, "updateConversationChatLockOnSS");
  const lockings = () =>
    merges.mock.calls.filter(
      ([, locks]) => memberFlagsFrom(locks.chatLockedForObj)[ben.userNumber],
    );

  ben.device.takeScreenshot();
  // Ben is locked out by his own phone, and then by Ada's.
  await eventually(lockings).toHaveLength(2);
  await eventually(lockOf(adas)).toEqual({ isLocked: true, requests: 0 });
  await eventually(lockOf(bens)).toEqual({ isLocked: true, requests: 0 });
  expect(await bens.send("Let me in")).toBe(false);

  // Two presses at once must count as one: they queue up by chat, and the second finds the request
  // stored by the first and returns.
  await Promise.all([ben.handleRequestUnblock(bens), ben.handleRequestUnblock(bens)]);
  await eventually(lockOf(adas)).toEqual({ isLocked: true, requests: 1 });
  expect(lockOf(bens)()).toEqual({ isLocked: true, requests: 1 });

  await ada.goOffline();
  // Without a connection the handler shows an alert and never gets to lift, so the lock must still
  // stand.
  await ada.handleUnlockConversation(adas);
  expect(lockOf(adas)().isLocked).toBe(true);
  await ada.goOnline();

  // Ben is away and his chat is closed, yet the next lock must allow him a request again.
  const shown = bens.texts();
  bens.close();
  await ben.goOffline();
  await ada.handleUnlockConversation(adas);
  expect(lockOf(adas)()).toEqual({ isLocked: false, requests: 0 });
  await ben.goOnline();
  const reopened = await openChatWith(ben, ada);
  await eventually(lockOf(reopened)).toEqual({ isLocked: false, requests: 0 });
  // The unlocking travels as a control message with messageNotAdded, so it must leave no new line
  // in Ben's chat.
  expect(reopened.texts()).toEqual(shown);
});

test("going offline first hides nothing: the lock is at once, the notice follows", async () => {
  const { ada, ben, adas, bens, lockOf } = await chatting({ adaBlocks: true });
  bens.close();
  await ben.goOffline();
  // Opened without a connection, so hasBegun has to go by the id of the stored row.
  const offline = await openChatWith(ben, ada);

  ben.device.takeScreenshot();
  await eventually(lockOf(offline)).toMatchObject({ isLocked: true });
  await eventually(screenshotsIn(offline)).toHaveLength(1);
  await ben.goOnline();

  await eventually(screenshotsIn(adas)).toMatchObject([{ metaData: { type: "chat" } }]);
  await eventually(lockOf(adas)).toMatchObject({ isLocked: true });
});

test("a lock outlasts a reopened chat, though the partner has yet to hear of the screenshot", async () => {
  const { ada, ben, adas, bens, lockOf } = await chatting({ adaBlocks: true });
  ben.device.takeScreenshot();
  await eventually(lockOf(adas)).toMatchObject({ isLocked: true });
  await ada.handleUnlockConversation(adas);
  // Ben must see the lock lifted first, or the later wait for isLocked would be met by the old
  // lock and prove nothing about the second screenshot.
  await eventually(lockOf(bens)).toMatchObject({ isLocked: false });

  await ada.goOffline();
  ben.device.takeScreenshot();
  await eventually(lockOf(bens)).toMatchObject({ isLocked: true });
  bens.close();
  const reopened = await openChatWith(ben, ada);
  // A chat opens with isChatExist false. Waiting for true lets the server's answer come in before
  // the lock is checked, since that answer might have lifted it.
  await eventually(() => reopened.get().isChatExist).toBe(true);
  expect(lockOf(reopened)().isLocked).toBe(true);
});

test.each([{ isOnline: true }, { isOnline: false }])(
  "no new connection lifts a lock while the partner is away, be the taker online: $isOnline",
  async ({ isOnline }) => {
    const { server, ada, ben, adas, bens, lockOf } = await chatting({ adaBlocks: true });
    ben.device.takeScreenshot();
    await eventually(lockOf(adas)).toMatchObject({ isLocked: true });
    // Kept so that newest can tell the second notice from this one by its created time.
    const [first] = screenshotsIn(bens)();
    // From now on the server has it that Ben isn't locked out.
    await ada.handleUnlockConversation(adas);
    await eventually(lockOf(bens)).toMatchObject({ isLocked: false });
    await caughtUp(server, ben);

    await ada.goOffline();
    if (!isOnline) await ben.goOffline();
    ben.device.takeScreenshot();
    await eventually(lockOf(bens)).toMatchObject({ isLocked: true });
    const newest = () => screenshotsIn(bens)().find(({ created }) => created !== first?.created);
    // Online the second notice leaves the phone although Ada is away; offline it stays unsent on
    // Ben's phone.
    await eventually(newest).toMatchObject({ isMsgSent: isOnline });
    bens.close();
    await ben.goOffline();
    await server.restart();

    const restarted = await ben.restart();
    // Set before goOnline, to record the merges that connecting brings about.
    const merges = vi.spyOn(restarted.dbService, "updateConversationChatLockOnSS");
    await restarted.goOnline();
    const chatId = chatOf(ada, ben);
    const lockAtServer = () =>
      server.store.conversations.find(ben.userNumber, chatId)?.details.chatLockedFor;
    await eventually(lockAtServer).toEqual({ [ben.userNumber]: true });
    const reopened = await openChatWith(restarted, ada);
    await eventually(lockOf(reopened)).toMatchObject({ isLocked: true });
    const changes = merges.mock.calls.map(([, locks]) => memberFlagsFrom(locks.chatLockedForObj));
    // The end state alone would miss a lock that was lifted and then set again, so the recorded
    // merges are searched for a false.
    expect(changes).not.toContainEqual({ [ben.userNumber]: false });
    // The tablet took no screenshot, so it can't have made this lock itself and must have been
    // told of it.
    const tablet = await openChatWith(await restarted.openSecondDevice(), ada);
    await eventually(lockOf(tablet)).toMatchObject({ isLocked: true });

    // Her phone has much to catch up with, and she lifts the lock before it comes to the notice.
    const store = ada.dbService.addMessages;
    // Holds up one storing on Ada's phone by 500 ms, so that she lifts the lock while the notice
    // still waits. lift takes its turn through inChatOrder first; without that, the notice would
    // come after it and lock Ben out anew.
    vi.spyOn(ada.dbService, "addMessages").mockImplementationOnce(async (...given) => {
      await delay(500);
      return store(...given);
    });
    await ada.goOnline();
    await eventually(lockOf(adas)).toMatchObject({ isLocked: true });
    await ada.handleUnlockConversation(adas);
    await caughtUp(server, ada);
    const chatLockedFor = { [ben.userNumber]: false };
    // Read from the database once Ada has caught up, when a notice that came too late would
    // already have set the flag again.
    expect(await ada.dbService.getConversationsbyId(chatId)).toMatchObject({ chatLockedFor });
    await eventually(lockOf(reopened)).toMatchObject({ isLocked: false });
    await eventually(lockOf(tablet)).toMatchObject({ isLocked: false });
  },
);

test("an offline lock that waits behind a text on a slow line outlasts the return to its chat", async () => {
  const { server, ada, ben, adas } = await chatting({ adaBlocks: false });
  const chatId = chatOf(ada, ben);
  // Slows the line so that the text is still on its way when the lock is set.
  ada.line.slowTo(100_000, 1000);
  const sent = adas.send("One moment");
  await eventually(() => adas.get().newest?.content).toBe("One moment");
  await ada.setOfflineLock(ben.userNumber, true);
  // Leaves the chat and returns to it at once.
  const comeBack = () => {
    adas.blur();
    adas.focus();
  };
  comeBack();
  // And once more just as the text has left, with the lock about to follow.
  const release = ada.dbService.releaseHeldEvents;
  // Runs the real function first. When it has released something, Ada returns to the chat at just
  // that moment, and the 50 ms let that work begin before the caller goes on.
  vi.spyOn(ada.dbService, "releaseHeldEvents").mockImplementation(async (...given) => {
    const released = await release(...given);
    if (released.length > 0) {
      comeBack();
      await delay(50);
    }
    return released;
  });

  // Awaited only here, as the lock had to be set while the text was still pending.
  await sent;
  const atServer = () => server.store.conversations.find(ada.userNumber, chatId)?.details;
  await eventually(atServer).toMatchObject({ offlineLockedBy: ada.userNumber });
  await allTold(ada);
  expect(await ada.dbService.getConversationsbyId(chatId)).toMatchObject({ offlineLocked: true });
});

test.each(["chat was erased", "message was erased", "message was edited"])(
  "an offline lock opens only once the phone has heard which %s meanwhile",
  async (change) => {
    const { ada, ben, adas, bens } = await chatting({ adaBlocks: false });
    const chatId = chatOf(ada, ben);
    await bens.send("At six");
    for (const chat of [bens, adas]) await eventually(chat.texts).toContain("At six");
    await ada.setOfflineLock(ben.userNumber, true);
    await allTold(ada);
    expect(ada.isClosedNow(chatId)).toBe(false);
    await ada.goOffline();
    const [text] = bens.get().messages.filter(({ content }) => content === "At six");
    if (!text) throw new Error("Ben's text is gone");
    // The case's title picks the change, so a reworded title must still start with "chat" or end
    // in "edited" where it does now.
    if (change.startsWith("chat")) await ben.eraseChatForEveryone(chatId);
    else if (change.endsWith("edited")) await ben.addEditMessage(text, "At seven");
    else await ben.eraseForEveryone({ account: ben.userNumber, chatId }, [text.created]);
    await allTold(ben);

    // The old text may stay in the state while isHeard is false; it must be gone by the time
    // isHeard turns true.
    expect(adas.get().isHeard).toBe(false);
    expect(adas.texts()).toContain("At six");
    const shownOpen: string[] = [];
    // Collects the texts at each change with isHeard true, so that even a brief showing of the old
    // text is caught.
    adas.subscribe(() => adas.get().isHeard && shownOpen.push(...adas.texts()));
    await ada.goOnline();
    await eventually(() => adas.get().isHeard).toBe(true);
    expect(shownOpen).not.toContain("At six");
  },
);

test("a reading that began before the line dropped again opens no offline lock", async () => {
  const { ada, adas } = await chatting({ adaBlocks: false });
  // The open session is closed and then followed by hand, with a reload that the test controls.
  adas.close();
  ada.chatsHeard.set(false);
  const readings: (() => void)[] = [];
  // Each call leaves its promise open and puts the resolve into readings, so the test decides when
  // a reading ends.
  const reload = () => new Promise<void>((resolve) => readings.push(resolve));
  onTestFinished(ada.followChat({ ...adas, reload }));
  const finishReadings = () => {
    // splice(0) empties the list as it hands it over, so no reading is finished twice.
    for (const finish of readings.splice(0)) finish();
  };
  ada.chatsHeard.set(true);
  await eventually(() => readings).not.toEqual([]);
  // The line drops and comes back while the first reading is still open.
  for (const isHeard of [false, true]) ada.chatsHeard.set(isHeard);

  finishReadings();
  // Lets the work that follows the finished reading run. isHeard must stay false, because that
  // reading began before the drop.
  await delay(0);
  expect(adas.get().isHeard).toBe(false);
  // Finishes readings on each poll, as the one that counts may begin only later.
  await eventually(() => {
    finishReadings();
    return adas.get().isHeard;
  }).toBe(true);
});

test("once an offline lock has closed a chat, a view-once file stays open to its reader alone", async () => {
  const { ada, ben } = await chatting({ adaBlocks: false });
  await ada.setOfflineLock(ben.userNumber, true);
  await ada.goOffline();
  const isTaken = (isMine: boolean, viewOnce: boolean) => {
    const fields = { conversationId: chatOf(ada, ben), isMine, metaData: { viewOnce } };
    // The partner's plain message and one's own view-once file are taken as part of the closed
    // chat; the partner's view-once file isn't.
    return ada.isOfClosedChat({ props: { allMessasges: [messageFrom(fields)] } });
  };
  expect([isTaken(false, false), isTaken(true, true), isTaken(false, true)]).toEqual([
    true,
    true,
    false,
  ]);
});

test("without the partner's wish there is a notice that stays, and no lock", async () => {
  const { ada, ben, adas, bens, lockOf } = await chatting({ adaBlocks: false });
  bens.setBubbleDuration(30);

  // Two of the three captures must go unreported: the first because of this setting, the second
  // because the chat isn't in front after blur.
  ben.prefService.setSetting("SCREEN_SHOT_MESSAGE_DISABLED", ben.userNumber);
  ben.device.takeScreenshot();
  ben.prefService.setSetting("SCREEN_SHOT_MESSAGE_DISABLED", "");
  bens.blur();
  ben.device.takeScreenshot();
  bens.focus();
  ben.device.takeScreenshot();

  // Matching against an array also checks its length, so exactly one notice must arrive, with
  // Ben's duration of 30.
  await eventually(screenshotsIn(adas)).toMatchObject([{ duration: 30 }]);
  const stored = await ben.dbService.getMessagebyChatId(chatOf(ada, ben));
  expect(stored.filter(({ type }) => type === EMsgTypes.screenShot)).toHaveLength(1);
  // There is no deadline, although the notice carries a duration.
  expect(await ben.dbService.getNextDeadline()).toBeNull();
  expect([lockOf(adas)().isLocked, lockOf(bens)().isLocked]).toEqual([false, false]);
});
