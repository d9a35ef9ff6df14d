/*
 * Checks the conversation functions of `db` through what they leave in three places: the database
 * rows, the cached records and the entries in the preferences. A typical test stores chats with
 * `addChat` and messages with `addMessage`, makes one call, and compares what lists, lookups and
 * getters then give. Where a cached record could hide a write that never reached the database, a
 * restart comes before the read. Several tests leave calls unawaited, to let them overlap or to
 * switch the account under them, so the place of each `await` is part of what is tested.
 */
import {
  FRIEND,
  ME,
  OTHER,
  restartDatabase,
  signInAs,
  storeRow,
  withFreshDatabase,
} from "@testing/database";
import { describe, expect, test } from "vitest";
import { prefs } from "@/core/prefs";
import { appStore } from "@/core/store";
import { dbService as db } from "@/db";
import { device } from "@/device";
import { chatOfGroups, createChatID } from "@/wire/chatId";
import type { ConversationInput } from "@/wire/records/conversation";
import { messageFrom } from "@/wire/records/message";
import { readRows, write } from "../engine/execute";
import { clearConversationState } from "./cache";
import { FIRST_CHATS } from "./order";

// The tests compare whole lists and use the same chat id again and again, so a row left by an
// earlier test would break them.
withFreshDatabase();

/**
 * The repair of ".0" further down spells this id out by hand: "chat_room_", then the two numbers
 * in this order.
 */
const CHAT = createChatID(ME, FRIEND);

/**
 * The given fields come last and may replace any of these, the id included. An `updated` that has
 * nothing else to go by falls back to the `created` of 1000.
 */
const addChat = (fields: ConversationInput = {}) =>
  db.addConversation({ chatId: CHAT, chatContainIDs: [ME, FRIEND], created: 1000, ...fields });

/**
 * Stores a bare row and goes past `db.addMessage`, so a test decides by itself when counts and
 * preview are worked out. `time` equals `created` unless it is given, and the tests that set the
 * two apart show that counts and previews go by `time`.
 */
const addMessage = (created: string, fields: object = {}) =>
  storeRow("messages", {
    isMessageFor: ME,
    conversationId: CHAT,
    created,
    time: created,
    user: FRIEND,
    type: "text",
    renderTime: 0,
    ...fields,
  });

const ids = (chats: { chatId: string }[] | null) => chats?.map(({ chatId }) => chatId);
/**
 * One text of all settings, in which a search finds a secret under whatever name it was stored.
 */
const preferences = () => JSON.stringify(device.settings.getMultipleSettings([]));

/**
 * What this gives has been read back from the database, so a change that only reached the cache
 * doesn't show.
 */
async function afterRestart(chatId = CHAT) {
  await restartDatabase();
  return db.getConversationsbyId(chatId);
}

test("the top of the list, read by itself, is that of the whole list", async () => {
  // Twice as many chats as the short read returns, so that it has something to leave out.
  for (let at = 1; at <= 2 * FIRST_CHATS; at++) {
    // The remainder deals three kinds of chat out in turn: chat 1 has an `updated`, chat 2 only a
    // `created`, chat 3 a pin, and chat 4 an `updated` again. So the short read has to rank all
    // three kinds as the full list does.
    const places = [{ chatPinTime: at }, { updated: at }, { created: at, updated: "" }];
    // Texts of one and of two digits, which compare otherwise than numbers.
    await addChat({ chatId: `chat ${at}`, ...places[at % places.length] });
  }
  await restartDatabase();
  // This must come before `getConversations`, or the short read could be served from a list that
  // is already loaded.
  const top = ids(await db.getFirstConversations());
  // Without the length, two lists that are both too short would pass as equal.
  expect(top).toHaveLength(FIRST_CHATS);
  expect(top).toEqual(ids(await db.getConversations())?.slice(0, FIRST_CHATS));
});

describe("storing a conversation", () => {
  test("an entry that an earlier release has written whole is shortened, and reads the same", async () => {
    await addChat({ font: 3 });
    db.setLastMessageForChatInPreferences(CHAT, { created: "1000", type: "text", isMine: true });
    // Reads through the getters, which fill the defaults in, so an entry gives the same result
    // whether it is whole or shortened.
    const read = () => ({
      chat: db.getChatDetailsInPrefrences(CHAT),
      message: db.getLastMessageForChatInPreferences(CHAT),
    });
    const before = read();
    // The getters return every field, so storing their result directly makes an entry as long as
    // the whole ones were.
    prefs.chatDetails.of(CHAT, ME).set(before.chat ?? {});
    prefs.lastMessage.of(CHAT, ME).set(before.message ?? {});
    const whole = preferences().length;
    // This works just once for a set of preferences: the flag it sets at the end turns later calls
    // into nothing.
    await db.shortenEntries();
    expect(preferences().length).toBeLessThan(whole / 2);
    expect(read()).toEqual(before);
  });

  test("any encoding reads back in the one decoded form, cached or not", async () => {
    // The users are wrapped in JSON twice, and the number 123 comes back as text filled up to nine
    // digits, "000000123". `offlineLocked` goes in as false but reads true beside a locker, whose
    // ".0" is gone.
    await addChat({
      isGroup: "true",
      users: JSON.stringify(JSON.stringify([ME, 123])),
      leftUsers: "",
      isFriends: `{"${ME}":1}`,
      offlineLockedBy: "222222222.0",
      offlineLocked: false,
    });
    // A copy, so that the comparison below doesn't depend on an object that the cache may still
    // hold.
    const cached = structuredClone(await db.getConversationsbyId(CHAT));
    expect(cached).toMatchObject({
      isGroup: true,
      isSpam: false,
      users: [ME, "000000123"],
      leftUsers: [],
      isFriends: { [ME]: true },
      created: "1000",
      offlineLocked: true,
      offlineLockedBy: FRIEND,
      whoCanPost: "EVERYONE",
    });
    expect(await afterRestart()).toEqual(cached);
  });

  test("of two inserts the first stands, even when they overlap", async () => {
    // Both calls start before either has ended, so the second can't rely on finding the first
    // one's row.
    await Promise.all([addChat({ groupName: "first" }), addChat({ groupName: "second" })]);
    // An insert that comes later changes nothing either: `isSpam` stays false.
    await db.addConversation({ chatId: CHAT, isSpam: true }, true);
    expect(await db.getAllConversations()).toMatchObject([{ groupName: "first", isSpam: false }]);
  });

  test("a chat with a favourite friend starts as a favourite", async () => {
    // The friend has to be stored first, because the chat takes the favourite mark over when it is
    // added.
    await db.addFriend({ userNumber: FRIEND, secretKey: "k", isFavorite: true });
    await addChat();
    // The group contains the same favourite friend by the defaults of `addChat`, yet it must not
    // become a favourite.
    await addChat({ chatId: "group", isGroup: true });
    expect(ids(await db.getFavoriteConversations())).toEqual([CHAT]);
  });

  test("overlapping updates keep each other's fields, and fields set since the insert", async () => {
    await addChat({ mutedAt: "5" });
    await db.addConvoPushIdByConvoId(CHAT, "CHAT_1");
    // Both updates now start without a cached record. If each wrote back a whole record that it
    // had read, the later one would undo the other's field or the push id.
    await restartDatabase();
    await Promise.all([
      db.updateConversationsbyId(CHAT, { chatColors: "blue" }),
      db.updateConversationsbyId(CHAT, { isFavorite: true, mutedAt: null }),
    ]);
    // The null given for `mutedAt` clears the "5" and reads back as an empty text.
    const expected = { chatColors: "blue", isFavorite: true, mutedAt: "", pushId: "CHAT_1" };
    expect(await db.getConversationsbyId(CHAT)).toMatchObject(expected);
    expect(await afterRestart()).toMatchObject(expected);
  });

  test("an update inserts a chat that isn't stored, if the record names it", async () => {
    // The id stands only in the argument here and not in the record, so nothing is inserted. The
    // next two calls name it in the record, and whichever comes second must add to the new row
    // instead of replacing it.
    await db.updateConversationsbyId(CHAT, { isFavorite: true });
    expect(await afterRestart()).toBeNull();
    await Promise.all([
      db.updateConversationsbyId(CHAT, { chatId: CHAT, groupName: "a" }),
      db.updateConversationsbyId(CHAT, { chatId: CHAT, isMuted: true }),
    ]);
    expect(await afterRestart()).toMatchObject({ groupName: "a", isMuted: true });
  });

  test("an update that the engine refuses doesn't stay in the cache", async () => {
    await addChat({ groupName: "old" });
    // From here on the engine refuses every change to a stored chat, while the insert above has
    // already gone through.
    await write(
      "CREATE TRIGGER no BEFORE UPDATE ON conversations BEGIN SELECT RAISE(FAIL, 'x'); END",
    );
    await expect(db.updateConversationsbyId(CHAT, { groupName: "new" })).rejects.toThrow();
    // Asks the cache alone, where "new" would still stand if the change were not taken back.
    expect(db.getCachedConversationById(CHAT)?.groupName).toBe("old");
  });

  test("keys stay out of the preferences, and survive the details being handed back", async () => {
    await addChat({ privateKey: "SECRET-1", publicKey: "SECRET-2" });
    await db.updateConversationsbyId(CHAT, { sharedKey: "SECRET-3" });
    // The details hold no keys, so handing them back gives an update without any. That must not
    // count as a wish to clear them.
    await db.updateConversationsbyId(CHAT, { ...db.getChatDetailsInPrefrences(CHAT), count: 1 });
    expect(preferences()).not.toContain("SECRET");
    expect(await afterRestart()).toMatchObject({ publicKey: "SECRET-2", sharedKey: "SECRET-3" });
  });

  test("a switch of account in the middle files nothing under the new one", async () => {
    // Not awaited, so the account changes while the record is on its way. It belongs to the
    // account that was signed in when the call was made.
    const storing = db.updateConversationsbyId(CHAT, { chatId: CHAT });
    signInAs(OTHER);
    await storing;
    expect(await db.getConversations()).toEqual([]);
    expect(db.getCachedConversationById(CHAT)).toBeNull();
    signInAs(ME);
    expect(ids(await db.getConversations())).toEqual([CHAT]);
  });

  test("a setting reaches the row, the cache and the details entry", async () => {
    await addChat();
    await restartDatabase();
    const muted = { isMuted: true, mutedAt: "7", mutedDuration: 480 };
    await db.updateConversationMuteStatus(CHAT, muted);
    // The lock serves to bring the chat into the list of locked ones, where the mute is checked a
    // third time.
    await db.updateConversationOfflineLock(CHAT, true, ME);
    expect(db.getCachedConversationById(CHAT)).toMatchObject(muted);
    expect(db.getChatDetailsInPrefrences(CHAT)).toMatchObject(muted);
    expect(await db.getOfflineLockedConversations()).toMatchObject([muted]);
  });

  test("a push id is shared between the accounts of a device", async () => {
    await addChat();
    signInAs(FRIEND);
    await addChat({ pushId: "CHAT_1" });
    signInAs(ME);
    // This account's own row has no push id, so the answer comes from the other account's row for
    // the same chat.
    expect(await db.getConvoPushIdByConvoId(CHAT)).toBe("CHAT_1");
    expect((await db.getConvoByPushId("CHAT_1"))?.isChatFor).toBe(FRIEND);
    // An empty id must not match the chats that have none, such as the row stored first.
    expect(await db.getConvoByPushId("")).toBeNull();
  });
});

describe("the lists", () => {
  test("the chat list has one order, warm or cold, and follows changes", async () => {
    await addChat({ chatId: "never changed, old", created: 1 });
    await addChat({ chatId: "never changed", created: 2 });
    // As texts "900" would stand above "1000". The expected order has 1000 first, so the values
    // are compared as numbers.
    await addChat({ chatId: "old", updated: 900 });
    await addChat({ chatId: "new", updated: 1000 });
    await addChat({ chatId: "pinned", updated: 5, chatPinTime: 10 });
    await addChat({ chatId: "pinned last", updated: 1, chatPinTime: 20 });
    await addChat({ chatId: "request", updated: 2000, isSpam: true });
    // Pins go first, the latest on top, however old their `updated` is: 20 stands before 10. Chats
    // that were never updated close the list, the newest `created` first.
    const [top, bottom] = [
      ["pinned last", "pinned"],
      ["never changed", "never changed, old"],
    ];
    // Only the request is in the cache when the list is asked for, and the list must leave it out.
    await afterRestart("request");
    expect(ids(await db.getConversations())).toEqual([...top, "new", "old", ...bottom]);

    await db.updateConversationsbyId("request", { isSpam: false });
    await db.updateConversationUpdated("old", "3000");
    // The former request takes the place of its own 2000, between the 3000 that "old" has just got
    // and the 1000 of "new".
    expect(ids(await db.getConversations())).toEqual([...top, "old", "request", "new", ...bottom]);
    expect(ids(await db.getPinnedChats())).toEqual(top);
  });

  test("one lookup after the cache was emptied doesn't pass for the whole list", async () => {
    await addChat();
    await addChat({ chatId: "second" });
    await db.getConversations();
    // The whole list was loaded before. Emptying the cache must also forget that, or the single
    // chat looked up next would be taken for all of them.
    clearConversationState();
    await db.getConversationsbyId(CHAT);
    expect(await db.getConversations()).toHaveLength(2);
  });

  test("pickers get the chats with friends under their names", async () => {
    await db.addFriend({ userNumber: FRIEND, userName: "Fran", secretKey: "k" });
    await addChat({ updated: 1 });
    await addChat({ chatId: "group", isGroup: true, groupName: "Club", updated: 2 });
    // OTHER was never added as a friend, so this chat is missing from the result.
    await addChat({ chatId: createChatID(ME, OTHER), chatContainIDs: [ME, OTHER] });
    expect(await db.getChatsAndGroups()).toMatchObject([
      { userNumber: "", userName: "Club" },
      { userNumber: FRIEND, userName: "Fran" },
    ]);
  });

  test("requests that the server no longer lists are found, and no other chat", async () => {
    await addChat();
    await addChat({ chatId: "gone", isSpam: true });
    await addChat({ chatId: "waiting", isSpam: true });
    expect(ids(await db.getDeleteSpamChatIds(["waiting"]))).toEqual(["gone"]);
    // With an empty list from the server both requests are gone. The ordinary chat isn't reported,
    // though it isn't listed either.
    expect(await db.getDeleteSpamChatIds([])).toHaveLength(2);
    // The two requests are no concern of this function, and finding nothing gives null instead of
    // an empty list.
    expect(await db.getDeleteChatIds([CHAT])).toBeNull();
  });
});

describe("unread messages", () => {
  test("are counted by time, by chat and by account, and read one chat at a time", async () => {
    await addChat();
    await addChat({ chatId: "undelivered" });
    await addChat({ chatId: "request", isSpam: true });
    await addMessage("1");
    // Has the time of the message before, so the two count once: the times 1, 1 and 3 make 2.
    await addMessage("2", { time: "1" });
    await addMessage("3");
    await addMessage("4", { conversationId: "request" });
    // Lies in the same chat but belongs to another account, so it shows only in the last count,
    // under FRIEND.
    await addMessage("5", { isMessageFor: FRIEND });
    // Already rendered, but with its dot and undelivered, which still puts its chat among the
    // unread ones.
    const dotted = { renderTime: 1, dotBadge: 1, isMessageDelivered: 0 };
    await addMessage("6", { conversationId: "undelivered", ...dotted });

    expect(await db.getConversationsCountbyId(CHAT)).toBe(2);
    expect(db.getChatCountInPreferences(CHAT)).toBe(2);
    expect(await db.getTotalConversationsCount()).toBe(1);
    expect(await db.getSpamConversationsCount()).toBe(1);
    expect(await db.getConversationsCount()).toBe(3);
    // These are CHAT and "undelivered". The request isn't among them, since the list is empty once
    // those two are read.
    expect(await db.getAllUnreadConversations()).toHaveLength(2);

    db.setLastMessageForChatInPreferences("undelivered", { type: "text", dotBadge: true });
    await db.updateConversationCountToZero(CHAT);
    await db.updateConversationCountToZero("undelivered");
    expect(db.getChatCountInPreferences(CHAT)).toBe(0);
    // Reading the chat also takes the dot out of the stored preview, not only out of the rows.
    expect(db.getLastMessageForChatInPreferences("undelivered")?.dotBadge).toBe(false);
    expect(await db.getAllUnreadConversations()).toBeNull();
    // The 1 left for ME is the message in the request, which nobody has read. OTHER has no unread
    // message and gets no line, not even a zero.
    expect(await db.getAllConversationsNumber([ME, FRIEND, OTHER])).toEqual([
      { userNumber: ME, unreadCount: 1 },
      { userNumber: FRIEND, unreadCount: 1 },
    ]);
  });

  test("a count that ends after a switch doesn't become the new account's badge", async () => {
    await addChat();
    await addMessage("1");
    // `toBe` compares the state object itself, so even a badge set to the same number would be
    // noticed if it made a new state.
    const before = appStore.getState();
    const counting = db.refreshUnreadBadge();
    signInAs(OTHER);
    await counting;
    expect(appStore.getState()).toBe(before);
  });
});

describe("the preview", () => {
  // Reactions, calls and group events keep their content. CREATE_MESSAGE is treated like a plain
  // text and loses it.
  test.each([
    ["text", ""],
    ["CREATE_MESSAGE", ""],
    ["reaction", "words"],
    ["acceptedCall", "words"],
    ["ADD_USER", "words"],
  ])("of %s holds the content %j and no key", (type, content) => {
    const secrets = { mediaHash: "SECRET", nmk: "SECRET", vemmoMeta: "SECRET" };
    const message = messageFrom({ type, content: "words", translatedText: "SECRET", ...secrets });
    db.setLastMessageForChatInPreferences(CHAT, message);
    // A message that only changes a setting must leave the earlier preview standing.
    db.setLastMessageForChatInPreferences(CHAT, { type: "offlineLock" });
    expect(db.getLastMessageForChatInPreferences(CHAT)).toMatchObject({ type, content });
    expect(preferences()).not.toContain("SECRET");
  });

  test("falls back to what stands last in the chat, though it was written before", async () => {
    await addChat({ updated: 5000 });
    // Written first but with the later time, 4000 against 3000, so this is the last one. The
    // chat's `updated` moves back from 5000 to that time.
    await addMessage("2000", { time: "4000" });
    await addMessage("3000");
    await db.setLastMessageOnMessageDelete(CHAT);
    expect(db.getLastMessageForChatInPreferences(CHAT)?.created).toBe("2000");
    expect(db.getCachedConversationById(CHAT)?.updated).toBe("4000");
  });

  // The third column is what the preview shows once both texts are gone. The sticker still exists
  // then, while the reaction goes with its message.
  test.each([
    ["sticker", {}, "4000"],
    ["reaction", { metaData: { reactedMessageId: "3000" } }, undefined],
  ])(
    "of a %s outlasts earlier messages, and the chat keeps its place",
    async (type, fields, left) => {
      await addChat();
      const text = { conversationId: CHAT, type: "text", user: FRIEND, content: "-" };
      // Stored through `db.addMessage`, so that the last one becomes the preview. As a bare row a
      // sticker would be passed over, as the next test shows.
      await db.addMessage({ ...text, created: "2000", time: "2000" });
      await db.addMessage({ ...text, created: "3000", time: "3000", user: ME });
      await db.addMessage({ ...text, created: "4000", time: "4000", type, ...fields });
      // The message has to be deleted before the preview is worked out again, which looks at what
      // is left.
      async function shownWithout(created: string): Promise<string | undefined> {
        await db.deleteMessagebyCreated({ conversationId: CHAT, created });
        await db.setLastMessageOnMessageDelete(CHAT);
        return db.getLastMessageForChatInPreferences(CHAT)?.created;
      }
      expect(await shownWithout("2000")).toBe("4000");
      expect(db.getCachedConversationById(CHAT)?.updated).toBe("4000");
      // The reaction was to this one.
      expect(await shownWithout("3000")).toBe(left);
    },
  );

  test("falls back to the newest message it can show, then to nothing", async () => {
    await addChat({ updated: 5000 });
    await addMessage("2000");
    // Neither the sticker nor the missed call can become the preview from its row, so the text at
    // 2000 is found behind them.
    await addMessage("3000", { type: "sticker" });
    await addMessage("4000", { type: "missedCall", showLogInChat: 1 });
    await db.setLastMessageOnMessageDelete(CHAT);
    expect(db.getLastMessageForChatInPreferences(CHAT)?.created).toBe("2000");
    expect(db.getCachedConversationById(CHAT)?.updated).toBe("2000");

    await write("DELETE FROM messages");
    await db.setLastMessageOnMessageDelete(CHAT);
    expect(db.getLastMessageForChatInPreferences(CHAT)).toBeNull();
    // With no message left, the chat is placed by its `created`.
    expect((await afterRestart())?.updated).toBe("1000");
  });
});

test("the repair of '.0' merges twins and loses no message", async () => {
  const dotted = `chat_room_${ME}.0_${FRIEND}`;
  await addChat({ groupName: "older" });
  // Both ids are the same once ".0" is removed. This row was added later and survives, under the
  // clean id.
  await addChat({ chatId: dotted, groupName: "newer" });
  await addMessage("1");
  // The clean chat already has a message "1", so this twin can't be moved and is deleted, while
  // "2" moves over.
  await addMessage("1", { conversationId: dotted });
  await addMessage("2", { conversationId: dotted });
  // Each `secretKey` repeats the number as it was first written, so it tells afterwards which row
  // survived: FRIEND's clean one, and OTHER's only one under its new number.
  for (const userNumber of [FRIEND, `${FRIEND}.0`, `${OTHER}.0`]) {
    await storeRow("friends", { userNumber, friendOf: ME, secretKey: userNumber });
  }

  await db.getAllConversationsWithDotZero();
  expect(await db.getConversations()).toMatchObject([{ chatId: CHAT, groupName: "newer" }]);
  expect(await readRows("SELECT conversationId, created FROM messages ORDER BY created")).toEqual([
    { conversationId: CHAT, created: "1" },
    { conversationId: CHAT, created: "2" },
  ]);
  expect(await readRows("SELECT userNumber, secretKey FROM friends ORDER BY 1")).toEqual([
    { userNumber: FRIEND, secretKey: FRIEND },
    { userNumber: OTHER, secretKey: `${OTHER}.0` },
  ]);
});

test("who may save is taken over from an earlier release, for each account by its own last choice", async () => {
  await addChat();
  for (const userNumber of [ME, FRIEND]) await db.addUser({ userNumber });
  // ME has only the shared switch for this chat, and it forbids. FRIEND's own entry allows, and
  // neither may decide for the other.
  prefs.SHARED_ALLOW_DOWNLOAD.of(CHAT, ME).set(false);
  prefs.ALLOW_DOWNLOAD.of(CHAT, FRIEND).set(true);
  prefs.ALLOW_DOWNLOAD.of(chatOfGroups(ME), ME).set(false);
  // The second round shows that taking the choices over again changes nothing.
  for (let start = 1; start <= 2; start++) {
    await db.takeOverSavingChoices();
    expect(await db.maySaveFrom(CHAT, ME)).toBe(false);
    expect(await db.maySaveFrom(CHAT, FRIEND)).toBe(true);
    expect(await db.maySaveFrom(chatOfGroups(ME), ME)).toBe(false);
  }
  // Whoever goes back to that release finds what was chosen, then and since.
  expect(prefs.SHARED_ALLOW_DOWNLOAD.of(CHAT, ME).get()).toBe(false);
  await db.saveSavingChoice(true, CHAT);
  // The new choice is written to the old entry too, and the next takeover must not bring the
  // earlier false back.
  expect(prefs.ALLOW_DOWNLOAD.of(CHAT, ME).isStored()).toBe(true);
  await db.takeOverSavingChoices();
  expect(await db.maySaveFrom(CHAT)).toBe(true);
  // He did, and forbade it there.
  prefs.ALLOW_DOWNLOAD.of(CHAT, ME).set(false);
  // No takeover is called here: the restart has to be enough for the newer choice in the
  // preferences to win over the saved one.
  await restartDatabase();
  expect(await db.maySaveFrom(CHAT)).toBe(false);
});
