/*
 * Plays disappearing messages through on two simulated phones and a server, from picking a timer
 * to the last trace of a message that ran out. The second half searches the database files as well
 * as the tables and the chat's preview, because deleted text can linger in free pages and in
 * copies. Most steps travel between the phones in the background, so the tests wait for a state
 * rather than for a call.
 */
import { filesHolding } from "@testing/databasePages";
import { allTold, caughtUp, chatOf, eventually } from "@testing/phones/chatting";
import { type Messenger, openFriends, openServer } from "@testing/phones/messenger";
import { loadChats, openChatWith } from "@testing/phones/openChats";
import { describe, expect, onTestFinished, test, vi } from "vitest";
import { EMsgTypes, EScoketEvents } from "@/wire/enums";

/**
 * Imported inside the function rather than at the top, so that the modules are loaded when a phone
 * calls for them.
 */
async function load() {
  const { watchExpiry } = await import("@/messaging/control/chats/expiry");
  return {
    ...(await loadChats()),
    ...(await import("./changeTimer")),
    ...(await import("@/messaging/control/friends/blocking")),
    ...(await import("../bubbles/disappearing/clock")),
    ...(await import("@/db/engine/password")),
    ...(await import("@/db/engine/lifecycle")),
    // Ends the watch with its test, or its clock would run on into the next one.
    watchExpiry: () => onTestFinished(watchExpiry()),
  };
}

type Phone = Messenger<Awaited<ReturnType<typeof load>>>;

async function twoPhones() {
  const server = await openServer();
  const { ada, ben } = await openFriends(server, { load });
  return { server, ada, ben, chatId: chatOf(ada, ben) };
}

describe("picking a timer", () => {
  // Ben gets a single message, already with its 60 seconds, and his conversation takes over the
  // same timer. A notice of its own would make the list longer and fail the match.
  test("before the first message it sends nothing, and travels with that message", async () => {
    const { ada, ben, chatId } = await twoPhones();
    const adas = await openChatWith(ada, ben);
    await ada.changeTimer(adas, 60);
    await adas.send("Hello");

    await eventually(() => ben.dbService.getMessagebyChatId(chatId)).toMatchObject([
      { content: "Hello", duration: 60 },
    ]);
    expect(await ben.dbService.getConversationsbyId(chatId)).toMatchObject({
      bubbleMessageTimer: 60,
    });
  });

  test("one that is picked offline outlasts a restart, and reaches the partner", async () => {
    const { server, ada, ben, chatId } = await twoPhones();
    const bens = await openChatWith(ben, ada);
    await bens.send("Hello");
    await eventually(() => ada.dbService.getMessagebyChatId(chatId)).toHaveLength(1);
    await ada.goOffline();

    const adas = await openChatWith(ada, ben);
    await ada.changeTimer(adas, 300);
    // The same timer a second time returns early in `changeTimer`. That is why a single notice is
    // expected below.
    await ada.changeTimer(adas, 300);
    adas.close();
    // The change must be in the stored queue before the restart, as nothing else would carry it
    // over.
    await eventually(() => ada.dbService.getPendingSocketEvents(ada.userNumber)).toContainEqual(
      expect.objectContaining({ eventName: EScoketEvents.convoConfig }),
    );
    const restarted = await ada.restart();
    await restarted.goOnline();

    await eventually(() => bens.get().bubbleDuration).toBe(300);
    // Newest first: the notice of the timer stands before the text that Ben sent earlier.
    await eventually(() => bens.get().messages.map(({ type }) => type)).toEqual([
      EMsgTypes.bubbleMessageSetting,
      EMsgTypes.text,
    ]);
    const notices = async () =>
      (await restarted.dbService.getMessagebyChatId(chatId))
        .filter(({ type }) => type === EMsgTypes.bubbleMessageSetting)
        .map(({ isMsgSent }) => isMsgSent);
    await eventually(notices).toEqual([true]);
    await caughtUp(server, restarted);
    // The timer is read after the merge, so that a merge which put back an older value would show.
    await restarted.transport.conversationsMerged();
    await eventually(() => restarted.dbService.getConversationsbyId(chatId)).toMatchObject({
      bubbleMessageTimer: 300,
    });
  });
});

describe("a message that runs out", () => {
  const SECRET = "the code is 4071";

  async function filesWith(phone: Phone, text: string): Promise<string[]> {
    // The key comes from hashing the phone's own database password; the files are searched with
    // it.
    const key = await phone.device.ciphers.createHash(await phone.getAndUpdateDBPassword());
    return filesHolding(phone.device, key, text);
  }

  // Looks in three places, as a message can be gone from one and still be found in another: the
  // files, the text search, and the last message kept for the chat list.
  async function tracesOn(phone: Phone, chatId: string) {
    return {
      files: await filesWith(phone, SECRET),
      hits: await phone.dbService.countTextMatches(SECRET),
      preview: phone.dbService.getLastMessageForChatInPreferences(chatId)?.messageType,
    };
  }
  const NO_TRACES = { files: [], hits: [], preview: "normal" };

  /** Ben has read it, both phones have copied their databases, and both chats are closed. */
  async function seenMessage(seconds: number) {
    // Ada's timer is set between the two messages, so the first one has no time limit and the
    // second has.
    const phones = await twoPhones();
    const { ada, ben, chatId } = phones;
    const [adas, bens] = [await openChatWith(ada, ben), await openChatWith(ben, ada)];
    await adas.send("This one stays");
    await ada.changeTimer(adas, seconds);
    // Long enough for pages of its own, which are free afterwards.
    await adas.send(`${SECRET} `.repeat(600));
    // The plain message, the notice of the timer and the one that will run out.
    await eventually(bens.texts).toHaveLength(3);
    for (const phone of [ada, ben]) {
      await phone.proceedDatabaseBackup();
      // More than one file must hold the text, the database and its copy. Without this check, a
      // search that finds nothing at all would pass the later tests.
      expect((await tracesOn(phone, chatId)).files.length).toBeGreaterThan(1);
    }
    // The newest message comes first, so this is the one with the time limit.
    const [secret] = bens.get().messages;
    if (!secret) throw new Error("The message is missing");
    adas.close();
    bens.close();
    // The clock starts when a test calls `see`, which lets it block, disconnect or start the watch
    // beforehand.
    return { ...phones, see: () => ben.startClock(secret) };
  }

  test("leaves no trace in a closed chat, nor with an author who was away", async () => {
    const { ada, ben, chatId, see } = await seenMessage(1);
    await ada.goOffline();
    ben.watchExpiry();
    await see();
    await eventually(() => tracesOn(ben, chatId)).toEqual(NO_TRACES);

    await ada.goOnline();
    await eventually(() => tracesOn(ada, chatId)).toEqual(NO_TRACES);
    // The message without a limit can still be found, so the empty result above isn't owed to a
    // search that fails or a database that was emptied.
    expect(await filesWith(ada, "This one stays")).not.toEqual([]);
  });

  test.each([
    ["blocks its reader", "ada", "ben"],
    ["was blocked by its reader", "ben", "ada"],
  ] as const)(
    "goes from an author who %s, and stays with him until he has seen it",
    async (_, by, whom) => {
      // `by` and `whom` name the phones, so one body covers a block from either side. In both
      // cases Ada is the author and Ben the reader.
      const phones = await seenMessage(1);
      const { server, ada, ben, chatId, see } = phones;
      ada.watchExpiry();
      ben.watchExpiry();
      await phones[by].justBlockUser(phones[whom]);
      await eventually(() => tracesOn(ada, chatId)).toEqual(NO_TRACES);
      await allTold(phones[by]);
      await caughtUp(server, ben);
      // By now the block has reached Ben, and his copy must have outlasted it. It goes after `see`
      // has started its clock.
      expect((await tracesOn(ben, chatId)).files.length).toBeGreaterThan(1);
      await see();
      await eventually(() => tracesOn(ben, chatId)).toEqual(NO_TRACES);
    },
  );

  test("goes at the next start, without a connection, when the app was closed meanwhile", async () => {
    const { server, ada, ben, chatId, see } = await seenMessage(3600);
    await see();
    await eventually(() => ada.dbService.getNextDeadline()).not.toBeNull();
    await caughtUp(server, ada);

    for (const phone of [ada, ben]) {
      await phone.goOffline();
      const restarted = await phone.restart();
      // One second more than the 3600 that the message lives, so its time is over when the watch
      // begins.
      restarted.globalState.timeOffsetInMiliSeconds = 3_601_000;
      restarted.watchExpiry();
      await eventually(() => tracesOn(restarted, chatId)).toEqual(NO_TRACES);
    }
  });

  // The phone's offset is a day, far beyond the hour that the message lives. With a connection the
  // offset is put right, to under a minute, and neither phone may have deleted anything.
  test("stays while only the phone's clock says that its time is over", async () => {
    const { server, ada, ben, chatId, see } = await seenMessage(3600);
    await see();
    await caughtUp(server, ada);
    ben.globalState.timeOffsetInMiliSeconds = 86_400_000;
    ben.watchExpiry();
    await eventually(() => ben.globalState.timeOffsetInMiliSeconds).toBeLessThan(60_000);
    for (const phone of [ada, ben]) {
      expect((await tracesOn(phone, chatId)).files.length).toBeGreaterThan(1);
    }
  });

  // Without a connection Ben's phone has nothing but its own clock and deletes its copy. Once it
  // is back online, that must not take Ada's copy along, whose hour has hardly begun.
  test("stays with its author while its time is over only by the clock of a phone without a line", async () => {
    const { server, ada, ben, chatId, see } = await seenMessage(3600);
    await see();
    await eventually(() => ada.dbService.getNextDeadline()).not.toBeNull();
    await ben.goOffline();
    const restarted = await ben.restart();
    restarted.globalState.timeOffsetInMiliSeconds = 86_400_000;
    restarted.watchExpiry();
    await eventually(() => tracesOn(restarted, chatId)).toEqual(NO_TRACES);

    await restarted.goOnline();
    await caughtUp(server, restarted);
    await caughtUp(server, ada);
    expect((await tracesOn(ada, chatId)).files.length).toBeGreaterThan(1);
  });

  test("goes too from a device to which it came with the account's history", async () => {
    const { ben, chatId, see } = await seenMessage(2);
    await see();
    const { dbService, userNumber } = ben;
    // Read out before the chat is emptied, and put back further down as the history from another
    // device would be.
    const json = await dbService.getNewestMessagesAsJson(chatId, { most: 9, space: 99_999 });
    await dbService.deleteMessagebyChatId(chatId);
    await ben.goOffline();
    const lookedFor = vi.spyOn(dbService, "getNextDeadline");
    ben.watchExpiry();
    // At its beginning and its end: no clock runs yet.
    await eventually(() => lookedFor.mock.calls.length).toBe(2);
    const messages = JSON.parse(`[${new TextDecoder().decode(json)}]`);
    // The watch has already found nothing to wait for, so adding these messages has to set its
    // clock going.
    await dbService.addLinkedChats(userNumber, [
      { conversation: { chatId }, messages, groupKeys: [] },
    ]);
    await eventually(() => tracesOn(ben, chatId)).toEqual(NO_TRACES);
  });

  test("goes too while its account isn't the one that is signed in", async () => {
    const { ben, chatId, see } = await seenMessage(1);
    await see();
    await ben.goOffline();
    // While nobody is signed in, just the files are searched. The other two traces are checked
    // when the account is back.
    ben.globalState.currentUser = null;

    ben.watchExpiry();
    await eventually(() => filesWith(ben, SECRET)).toEqual([]);
    ben.globalState.currentUser = ben.userNumber;
    await eventually(() => tracesOn(ben, chatId)).toEqual(NO_TRACES);
  });
});
