/*
 * Seeds a fresh database and a simulated phone, runs one way of erasing, then looks for what is
 * left. The erasures are a takeover, self-destruct, the removal of an account, the erasing of
 * chats and messages, and the purge by age. Most seeding goes through `furnish`, `storeMessage` or
 * the `LONG_CHAT` statement, and `tracesOf`, `existing` and `filesHolding` search tables,
 * preferences, logs, files and database pages. Later tests narrow the disk or make a deletion
 * fail, to see what holds after half an erasure. The order within a test matters: copies and space
 * limits are set up after the seeding and before the erasure.
 */
import { MemoryVFS } from "@journeyapps/wa-sqlite/src/examples/MemoryVFS.js";
import { FRIEND, ME, OTHER, phone, storeRow, withFreshDatabase } from "@testing/database";
import { filesHolding } from "@testing/databasePages";
import { fillUpAmidRemoval, LONG_CHAT } from "@testing/longChat";
import { at, CHAT, GROUP, moments, OTHER_CHAT, own, received, store } from "@testing/messages";
import { expect, onTestFinished, test, vi } from "vitest";
import { logPrefix } from "@/core/debugLog";
import { resolveMediaPath } from "@/core/media/mediaPaths";
import { prefs } from "@/core/prefs";
import { chatInFront } from "@/core/state/chatInFront";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import type { Vfs } from "@/device/database/module";
import { createChatID } from "@/wire/chatId";
import { messageFrom } from "@/wire/records/message";
import { setChatCountInPreferences } from "../conversations/entries";
import { closeDB, getDB } from "../engine/connection";
import { copyDbFile } from "../engine/copies";
import { findRows, readCount, write } from "../engine/execute";
import { SINGLE_COPY } from "../engine/files";
import { getAndUpdateDBPassword } from "../engine/password";
import type { Values } from "../engine/statements";
import { wipeAllTraces } from "../engine/traces";
import { tableNames, tableOf } from "../schema/catalogue";
import { deleteCurrentUser, setCurrentUser } from "../settings/currentUser";
import { writeSetting } from "../settings/settings";

withFreshDatabase();

const HOUR_MS = 3_600_000;

/**
 * Returns both forms of the path because they serve different ends: rows hold the relative one,
 * while `phone.files.exists` is asked about the absolute one.
 */
async function storeFile(name: string): Promise<{ relative: string; absolute: string }> {
  const relative = `Yarvo/${name}`;
  const absolute = resolveMediaPath(relative) ?? "";
  await phone.files.write(absolute, "bytes");
  return { relative, absolute };
}

/**
 * `fields` is spread last, so a caller can replace any default. Without it the message belongs to
 * the account's chat with FRIEND. `created` doubles as the message's id, so messages stored
 * together need different values.
 */
function storeMessage(account: string, created: number, fields: Values<"messages"> = {}) {
  const conversationId = createChatID(account, FRIEND);
  return storeRow("messages", { isMessageFor: account, conversationId, created, ...fields });
}

/**
 * The date is fixed, so that `furnish` writes exactly the file name that `tracesOf` looks for.
 */
const logOf = (account: string) => `${logPrefix(account)}20240305.txt`;

/** Something of everything an account gathers. Resolves with the paths of its files. */
async function furnish(account: string): Promise<string[]> {
  const chatId = createChatID(account, FRIEND);
  const file = await storeFile(`${account}.m4a`);
  await storeMessage(account, 1, { type: "voice", content: file.relative });
  const portrait = await storeFile(`${account}-group.jpg`);
  // The row names the picture without its `Yarvo/` folder, unlike the voice message above, whose
  // content is the whole relative path. An erasure has to find the file from either form.
  const thumbLocalUrl = `${account}-group.jpg`;
  await storeRow("conversations", { isChatFor: account, chatId, isGroup: true, thumbLocalUrl });
  await storeRow("callLogs", { isLogFor: account, id: 1 });
  await storeRow("groupNotes", { isNoteFor: account, groupId: chatId });
  await storeRow("sentStickers", { sentBy: account, sentCode: "wave" });
  const reaction = { conversationId: chatId, messageId: "1", sender: FRIEND };
  await storeRow("reactions", { ...reaction, reactionFor: account });
  await writeSetting(account, `myLastMsg_${chatId}`, { content: "words" });
  // This call takes no account, so the first test tells the reports of the two accounts apart by
  // their chat ids.
  await dbService.addSentReport({ conversationId: chatId, created: "1" }, [FRIEND]);
  await dbService.addFriend({ userNumber: FRIEND, secretKey: "agreed" }, true, account);
  setChatCountInPreferences(chatId, 1, account);
  phone.settings.setSetting(`draft_${chatId}_${account}`, '{"value":"words"}');
  const recording = await storeFile(`${account}-draft.m4a`);
  // The path of the recording stands in this preference and in no row stored here. Once the key is
  // gone nothing leads to the file, so the draft has to be read before it is removed.
  const voiceDraft = JSON.stringify({ path: recording.absolute });
  phone.settings.setSetting(`voiceDraft_${chatId}_${account}`, voiceDraft);
  await phone.files.write(`${phone.files.folders.documents}/${logOf(account)}`, `from ${FRIEND}`);
  return [file.absolute, recording.absolute, portrait.absolute];
}

/**
 * The answers come in the order of the paths. `not.toContain(true)` then means that no file is
 * left, and `not.toContain(false)` that none is missing.
 */
const existing = (paths: string[]) => Promise.all(paths.map((path) => phone.files.exists(path)));

/** The tables, preference keys and logs in which the account still appears. */
async function tracesOf(account: string): Promise<string[]> {
  const keys = Object.keys(phone.settings.getMultipleSettings([]));
  // The account has to be the last part of the key: `draft_<chat>_<ME>` counts for ME, but a key
  // that names ME as somebody's friend and ends in `_<OTHER>` counts for OTHER.
  const traces = keys.filter((key) => key.endsWith(`_${account}`));
  const documents = await phone.files.list(phone.files.folders.documents);
  if (documents.some(({ name }) => name === logOf(account))) traces.push("a log");
  for (const table of tableNames) {
    const { owner } = tableOf(table);
    const sql = `SELECT count(*) FROM ${table} WHERE ${owner} = ?`;
    // A table without an owner column is skipped here, before its statement is run, because that
    // statement would compare a column that doesn't exist. What such a table holds needs an
    // assertion of its own.
    if (owner && (await readCount(sql, [account]))) traces.push(table);
  }
  return traces;
}

// The third entry of each case lists the traces that may stay. The last case starts two erasures
// of one account at once, with the reaches "chats" and "people", so their steps interleave and
// each has to bear finding rows already gone.
test.each<[string, () => Promise<unknown>, string[]]>([
  ["a takeover", () => dbService.deleteMyData(), []],
  // Its markers name nobody.
  ["self-destruct", () => dbService.deleteDataForSelfDestruct(), ["erasedMessages"]],
  [
    "removing the account",
    () =>
      Promise.all([
        dbService.deleteAllConversationsofRemovedAccounts(ME),
        dbService.deleteAllFriendsofRemovedAccount(ME),
      ]),
    [],
  ],
])("%s leaves nothing of the account's chats, and all of the other's", async (_, erase, left) => {
  const [myFiles, otherFiles] = [await furnish(ME), await furnish(OTHER)];
  // A copy of the database still holds rows that are later deleted from the original, so each
  // erasure has to remove it too.
  await copyDbFile(await getDB());
  // No row stored for ME names this device entry or the chat of the draft below. An erasure that
  // went by the stored chats alone would miss both.
  prefs.serverEntry.of("left on another device", ME).set({ digest: "A1", entry: {} });
  prefs.draft.of(createChatID(ME, OTHER), ME).set({ value: "a first word, never sent" });
  // Taken before the erasure, so the comparison at the end is with what OTHER really had and not
  // with a list kept by hand.
  const others = await tracesOf(OTHER);

  await erase();
  expect(await tracesOf(ME)).toEqual(left);
  const reports = await findRows("messageDeliveryReports", { status: "sent" });
  expect(reports.map(({ chatId }) => chatId)).toEqual([createChatID(OTHER, FRIEND)]);
  expect(await dbService.getFriendByNumber(FRIEND)).toBeNull();
  expect(await existing(myFiles)).not.toContain(true);
  expect(await phone.database.size(SINGLE_COPY)).toBeUndefined();
  expect(await tracesOf(OTHER)).toEqual(others);
  expect(await existing(otherFiles)).not.toContain(false);
});

test("an answer that comes after the erasure stores nobody, until somebody signs in to the account anew", async () => {
  await dbService.addFriend({ userNumber: FRIEND, secretKey: "agreed" });
  await dbService.deleteMyData(ME);
  // Stands for replies that were under way when the account was erased. `allSettled` is used
  // because a refused write may reject; what counts is whether anything was stored. The two
  // preferences are set directly, so they have to be refused without help from the database
  // functions.
  async function answerLate(): Promise<unknown[]> {
    prefs.chatDetails.of(CHAT, ME).set({ chatId: CHAT });
    prefs.INHERITED_GROUPS.of(ME).set({ [GROUP]: "Walkers" });
    return Promise.allSettled([
      dbService.addFriend({ userNumber: FRIEND, secretKey: "agreed" }, true, ME),
      dbService.addConversation({ chatId: CHAT }, false, ME),
      store(received(1)),
    ]);
  }
  await answerLate();
  // The second round of answers meets a newly opened connection, so the refusal can't depend on
  // something that lives only as long as the old one.
  await closeDB();
  await answerLate();
  expect(await tracesOf(ME)).toEqual([]);
  // Stricter than `tracesOf`, which looks at the end of a key: here ME may not stand anywhere in
  // it.
  expect(phone.settings.getSettingKeys().filter((key) => key.includes(ME))).toEqual([]);

  await dbService.reopenAccount(ME);
  expect(await answerLate()).toMatchObject(Array(3).fill({ status: "fulfilled" }));
  expect(await tracesOf(ME)).toContain("friends");
});

test.each<[string, () => Promise<unknown>]>([
  ["one chat", () => dbService.deleteConversationsbyId(createChatID(ME, FRIEND))],
  ["all chats", () => dbService.deleteAllConversations()],
])("erasing %s reaches drafts, counts, reactions and the copies", async (_, erase) => {
  const files = await furnish(ME);
  await copyDbFile(await getDB());

  await erase();

  // Erasing chats leaves friends, calls, stickers and the log alone. The first entry is the
  // preference of the friend. The list has to be in sorted order, since it is compared with sorted
  // traces.
  const notOfTheChat = [`${FRIEND}_${ME}`, "a log", "callLogs", "friends", "sentStickers"];
  expect((await tracesOf(ME)).sort()).toEqual(notOfTheChat);
  expect(await existing(files)).not.toContain(true);
  expect(await phone.database.size(SINGLE_COPY)).toBeUndefined();
});

test.each<[string, () => Promise<unknown>]>([
  ["self-destruct", () => dbService.deleteDataForSelfDestruct()],
  ["the reverse PIN", () => dbService.deleteAllConversationsofRemovedAccounts(ME)],
  ["a purge", () => dbService.purgeMessages(ME, 60)],
  ["erasing the chat", () => dbService.deleteConversationsbyId(createChatID(ME, FRIEND))],
])("after %s the words are in no page, log or copy", async (_, erase) => {
  const words = "the code is 4071";
  // An hour is past both limits of a purge with age 60, which are 60 seconds for a read message
  // and 120 for an unread one, so this message goes in either state.
  await storeMessage(ME, getAccurateTime() - HOUR_MS, { type: "text", content: words });
  await copyDbFile(await getDB());
  const key = await phone.ciphers.createHash(await getAndUpdateDBPassword());
  // Shows that the search does find the words while they are there. Without this, the empty result
  // after the erasure would prove nothing.
  expect(filesHolding(phone, key, words)).not.toEqual([]);

  await erase();

  expect(filesHolding(phone, key, words)).toEqual([]);
});

test.each([
  ["cleared", () => dbService.purgeMessages(ME, 60)],
  ["self-destroyed", () => dbService.deleteDataForSelfDestruct(ME)],
  ["wiped", () => dbService.deleteAllConversationsofRemovedAccounts(ME)],
  ["unlocked", () => dbService.addLockedAccount({ userNumber: ME })],
  ["signed out on", deleteCurrentUser],
  ["written on", () => storeMessage(ME, getAccurateTime())],
])("a disk that the copies have filled can still be %s", async (_what, write) => {
  // The rows and the signed-in user give the cases something to work on: an old message to purge
  // or erase, and a user to sign out.
  await storeMessage(ME, getAccurateTime() - HOUR_MS);
  await storeRow("dailyLimits", { userNumber: ME, limitType: "invitations" });
  await setCurrentUser(ME);
  await copyDbFile(await getDB());
  // The spy sits on the prototype, so it also reaches a file system object that was created before
  // this line.
  const vfs = MemoryVFS.prototype as unknown as Vfs;
  const { jDelete } = vfs;
  // A plain function, not an arrow, because `this` has to be the file system that SQLite calls,
  // and is handed on to the real `jDelete`.
  const deletions = vi.spyOn(vfs, "jDelete").mockImplementation(function (
    this: Vfs,
    file,
    ...rest
  ) {
    // Deleting the copy is what ends the full disk here. An operation that needs space therefore
    // succeeds only if it removes the copy first, or does so and tries again.
    if (file === SINGLE_COPY) phone.setDiskFull(false);
    return jDelete.call(this, file, ...rest);
  });
  onTestFinished(() => deletions.mockRestore());
  phone.setDiskFull(true);
  // `write` is the operation of the case here and hides the imported function of that name.
  await write();
  expect(await phone.database.size(SINGLE_COPY)).toBeUndefined();
});

test.each([300_000, 700_000, 2_000_000])(
  "years of messages and unopened pictures go from a disk with %i bytes left",
  async (room) => {
    await write(LONG_CHAT, [ME, createChatID(ME, FRIEND), FRIEND]);
    // Clears what the seeding left behind, before the remaining space is set, so that the limit
    // bears on the erasure and not on leftovers of the long insert.
    await wipeAllTraces();
    phone.setDatabaseSpace(room);
    await dbService.deleteAllConversationsofRemovedAccounts(ME);
    expect(await tracesOf(ME)).toEqual([]);
  },
);

/** Erases in a commit that others join, as the event that tells of the erasure does. */
const eraseAll = (chatId: string, keepsChat: boolean) =>
  dbService.inOneCommit(() =>
    dbService.eraseChatUpTo(chatId, { upTo: getAccurateTime(), keepsChat }, ME),
  );

test.each<[string, string, () => Promise<unknown>]>([
  ["an erased chat", CHAT, () => eraseAll(CHAT, false)],
  ["an erased group", GROUP, () => eraseAll(GROUP, true)],
  ["what is purged", CHAT, () => dbService.purgeMessages(ME, 60)],
  ["a wiped chat", CHAT, () => dbService.deleteAllConversationsofRemovedAccounts(ME)],
])("%s of years leaves a nearly full disk with its reactions", async (_, chatId, erase) => {
  await write(LONG_CHAT, [ME, chatId, FRIEND]);
  // Gives every message one reaction, tied to it by chat and id, so the erasure has two large
  // tables to empty in the little space left.
  await write(
    `INSERT INTO reactions (reactionFor, conversationId, messageId, sender, emoji)
     SELECT isMessageFor, conversationId, created, user, 'wave' FROM messages`,
  );
  await wipeAllTraces();
  // What has come since is still in the log, and makes the database's file grow.
  await storeMessage(OTHER, getAccurateTime(), { content: "a long text".repeat(10_000) });
  // Set after the long text is stored, or that insert itself would run into the limit. The text
  // has 11 × 10,000 = 110,000 characters, more than a third of the number of bytes allowed here.
  phone.setDatabaseSpace(300_000);
  await erase();
  const traces = await tracesOf(ME);
  // Not compared with an empty list, because a case may rightly leave other things: the erased
  // group keeps its chat.
  expect(traces).not.toContain("messages");
  expect(traces).not.toContain("reactions");
});

test("the last words of a long chat are in no page once a nearly full disk has let it go", async () => {
  const words = "the code is 4071";
  const key = await phone.ciphers.createHash(await getAndUpdateDBPassword());
  await write(LONG_CHAT, [ME, CHAT, FRIEND]);
  // The words stand in the stored preview and not in a message, so deleting the messages wouldn't
  // be enough to get them out of the pages.
  await writeSetting(ME, `myLastMsg_${CHAT}`, { content: words });
  await wipeAllTraces();
  phone.setDatabaseSpace(300_000);
  await eraseAll(CHAT, false);
  expect(filesHolding(phone, key, words)).toEqual([]);
});

test("a purge that the disk stops halfway leaves no count of a chat that is gone", async () => {
  await storeMessage(ME, 1_600_000_000_000, { conversationId: "a short chat" });
  await write(LONG_CHAT, [ME, CHAT, FRIEND]);
  setChatCountInPreferences("a short chat", 1, ME);
  await wipeAllTraces();
  fillUpAmidRemoval(phone, await getDB());
  await expect(dbService.purgeMessages(ME, 60)).rejects.toThrow("full");
  expect((await findRows("messages", { isMessageFor: ME })).length).toBeGreaterThan(0);
  // `purge` calls `forgetMessages` in a `finally` block, so the count falls from 1 to 0 although
  // the purge rejects. A later purge couldn't make up for it, since it would no longer find the
  // message that leads to this chat.
  expect(prefs.unreadCount.of("a short chat", ME).get()).toBe(0);
});

test("an erased message takes along the copies that hold it, and no older one", async () => {
  const chatId = createChatID(ME, FRIEND);
  // The ids lie an hour to either side of the copy that is made between the two inserts, so one
  // message is clearly older than the copy and the other clearly newer, without any waiting.
  const [before, after] = [getAccurateTime() - HOUR_MS, getAccurateTime() + HOUR_MS];
  await storeMessage(ME, before);
  await copyDbFile(await getDB());
  await storeMessage(ME, after);

  await dbService.getAnddeleteMessagesByArrayIdsForEveryOne(chatId, [String(after)]);
  // The copy was made before the newer message came and can't hold it, so it stays. Erasing the
  // older one, which it does hold, has to remove it.
  expect(await phone.database.size(SINGLE_COPY)).toBeDefined();
  await dbService.getAnddeleteMessagesByArrayIdsForEveryOne(chatId, [String(before)]);
  expect(await phone.database.size(SINGLE_COPY)).toBeUndefined();
});

test("of a removed account only its lockout stays, and what others know of it", async () => {
  const picture = await storeFile("portrait.jpg");
  // The row is the record of where the portrait lies, so `deleteRemainsOfRemovedAccount` reads it
  // and deletes the file before the row goes.
  await dbService.addUser({ userNumber: ME, privateKey: "key", thumbLocalUrl: picture.relative });
  await dbService.addLockedAccount({ userNumber: ME });
  await dbService.addOrUpdateUserDevice({ deviceUdid: "tablet" });
  await storeRow("pendingSocketEvents", { eventFor: ME, eventName: "chatConfig" });
  await writeSetting(ME, "callLogs", ["a call"]);
  await phone.credentials.setInternetCredentialsForServer(`Yarvo_${ME}_keypair_device`, "key");
  phone.settings.setSetting(`PURGE_MESSAGE_ID_${ME}`, "60");
  // This friendship belongs to OTHER, though it is about ME, and has to outlive the removal.
  await dbService.addFriend({ userNumber: ME, secretKey: "agreed" }, true, OTHER);

  await dbService.deleteRemainsOfRemovedAccount(ME);

  expect(await tracesOf(ME)).toEqual(["lockedAccounts"]);
  expect(JSON.stringify(phone.credentials.getMultipleInternetCredentials())).not.toContain(ME);
  expect(await phone.files.exists(picture.absolute)).toBe(false);
  expect(dbService.getFriendInPreferences(ME, OTHER)).not.toBeNull();
});

test("only an erase without a number forgets who is signed in", async () => {
  await dbService.setCurrentUser(ME);
  // ME is signed in and is also the account being erased, yet stays signed in, because
  // `deleteMyData` forgets the user only when it is called without a number.
  await dbService.deleteMyData(ME);
  expect(await dbService.getCurrentUser()).toBe(ME);
  await dbService.deleteMyData();
  expect(await dbService.getCurrentUser()).toBe("");
});

test("self-destruct doesn't report success while friends remain", async () => {
  await furnish(ME);
  // The trigger fires once for each row to be deleted, so it needs the friend that `furnish`
  // stored. Its abort fails the deletion, and the error has to reach the caller.
  await write("CREATE TRIGGER keep BEFORE DELETE ON friends BEGIN SELECT RAISE(ABORT, 'no'); END");
  await expect(dbService.deleteDataForSelfDestruct(ME)).rejects.toThrow();
});

test("after self-destruct only what no key had opened may come again", async () => {
  const unread = received(3, { conversationId: GROUP, isDecryptionFailed: true });
  const messages = [received(1), received(2), unread];
  await store(...messages);
  // The first message goes by its id and the second by a time limit, so both are gone before the
  // self-destruct and are known by their markers alone. The third is still stored, but couldn't be
  // decrypted.
  await dbService.getAnddeleteMessagesByArrayIds(CHAT, [at(1)]);
  await dbService.eraseChatUpTo(CHAT, { upTo: Number(at(2)) }, ME);

  await dbService.deleteDataForSelfDestruct(ME);
  const known = messages.map((message) => dbService.isMessageKnown(messageFrom(message), ME));
  // The markers are read before the erasure and stored again after it. The message that couldn't
  // be decrypted gets none, so it counts as new if it is sent again.
  expect(await Promise.all(known)).toEqual([true, true, false]);
});

test("a purge takes old messages with all their files, and spares notes to self and what still has to be sent", async () => {
  const old = getAccurateTime() - 2 * HOUR_MS;
  const pictures = [await storeFile("1.jpg"), await storeFile("2.jpg")];
  const content = pictures.map(({ relative }) => relative);
  await storeMessage(ME, old, { type: "multiImages", content });
  await storeMessage(ME, old + 1, { conversationId: createChatID(ME, ME) });
  // It is ME's own message and isn't marked as sent, so the purge spares it by its id. Setting
  // `isMsgSent` further down lifts that.
  await storeMessage(ME, old + 2, { user: ME, isMine: 1, type: "text", content: "on my way" });
  await storeMessage(ME, getAccurateTime());
  await storeMessage(OTHER, old);

  // These become 0, 0 and NaN as numbers. None is greater than 0, so the purge is off and returns
  // before it reads any message.
  for (const off of ["", 0, "never"]) expect(await dbService.purgeMessages(ME, off)).toEqual([]);
  expect(await dbService.purgeMessages(ME, "3600")).toMatchObject([{ created: String(old) }]);
  for (const { absolute } of pictures) expect(await phone.files.exists(absolute)).toBe(false);
  // The note to self, the unsent message and the recent one.
  expect(await findRows("messages", { isMessageFor: ME })).toHaveLength(3);
  expect(await findRows("messages", { isMessageFor: OTHER })).toHaveLength(1);

  await write("UPDATE messages SET isMsgSent = 1 WHERE content = 'on my way'");
  expect(await dbService.purgeMessages(ME, "3600")).toMatchObject([{ created: String(old + 2) }]);
});

test.each<[string, (chatId: string, upTo: number) => Promise<unknown>]>([
  ["purged", () => dbService.purgeMessages(ME, 3600)],
  ["erased", (chatId, upTo) => dbService.eraseChatUpTo(chatId, { upTo }, ME)],
])("a new reaction goes with the old message that is %s", async (_, erase) => {
  const now = getAccurateTime();
  const old = now - 2 * HOUR_MS;
  const metaData = { reactedMessageId: String(old) };
  await storeMessage(ME, old, { type: "text", user: ME, isMine: 1, isMsgSent: 1 });
  // Its own id is one millisecond old. Just `reactedMessageId` ties it to the old message, so an
  // erasure that looked at the ids of rows alone would leave a reaction to nothing.
  await storeMessage(ME, now - 1, { type: "reaction", user: FRIEND, dotBadge: 1, metaData });
  await storeMessage(ME, now, { type: "text", user: FRIEND });
  await erase(createChatID(ME, FRIEND), old);
  expect(await findRows("messages", { isMessageFor: ME })).toMatchObject([{ type: "text" }]);
});

test("a purge goes by when a message came, and takes nothing unread before twice that age", async () => {
  // All four ids are about five hours old, well past the limit, so `time` and `renderTime` decide.
  // With an age of 3600 seconds a read message goes after 1 hour and an unread one after 2: 1.5
  // hours read goes, 0.5 read stays, 1.5 unread stays, 2.5 unread goes.
  const written = getAccurateTime() - 5 * HOUR_MS;
  const ago = (hours: number) => String(getAccurateTime() - hours * HOUR_MS);
  await storeMessage(ME, written, { content: "read long ago", time: ago(1.5), renderTime: 1 });
  await storeMessage(ME, written + 1, { content: "in late", time: ago(0.5), renderTime: 1 });
  await storeMessage(ME, written + 2, { content: "unread", time: ago(1.5), renderTime: 0 });
  await storeMessage(ME, written + 3, { content: "never opened", time: ago(2.5), renderTime: 0 });
  for (const row of await findRows("messages", { isMessageFor: ME })) {
    // A purge keeps an old reaction only while a message with the same chat and id exists, so CHAT
    // has to be the chat that `storeMessage` uses by default. The emoji repeats the content, to
    // show which reaction stayed.
    const reaction = { reactionFor: ME, conversationId: CHAT, messageId: row.created };
    await storeRow("reactions", { ...reaction, sender: FRIEND, emoji: String(row.content) });
  }

  await dbService.purgeMessages(ME, 3600);

  const left = ["in late", "unread"];
  const messages = await findRows("messages", { isMessageFor: ME });
  expect(messages.map(({ content }) => content)).toEqual(left);
  const reactions = await findRows("reactions", { reactionFor: ME });
  expect(reactions.map(({ emoji }) => emoji)).toEqual(left);
});

test("a purge counts from when a message reached this phone, unless it was read on another device", async () => {
  const clock = vi.spyOn(Date, "now");
  onTestFinished(() => clock.mockRestore());
  const now = Date.now();
  // It came while the clock ran ahead.
  clock.mockReturnValue(now + 1000 * HOUR_MS);
  // Stored with a clock 1000 hours ahead. Were that arrival time believed, the message would seem
  // new for 1000 hours; the purge falls back on another time if the noted one isn't plausible.
  await store(received(5));
  clock.mockReturnValue(now);
  await store(received(1), own(2), received(3, { conversationId: OTHER_CHAT }));
  await store(received(4, { conversationId: GROUP }));
  await dbService.updateConversationCountToZero(CHAT);
  await dbService.updateSeenUnreadTillMessageId({ conversationId: GROUP, created: at(4) });

  const leftAfter = async (hours: number) => {
    clock.mockReturnValue(now + hours * HOUR_MS);
    await dbService.purgeMessages(ME, 3600);
    return moments(await findRows("messages", { isMessageFor: ME }));
  };
  // Messages 1 and 3 have only just arrived, so they stay. Number 4 was read on another device, 2
  // is the account's own and 5 has the implausible arrival, and these don't count from their
  // arrival here.
  expect(await leftAfter(0)).toEqual([1, 3]);
  // After 1.5 hours message 1, read on this phone, is past its limit of 1 hour. Number 3 was never
  // read and has until 2 hours, so it goes in the next step.
  expect(await leftAfter(1.5)).toEqual([3]);
  expect(await leftAfter(2.5)).toEqual([]);
});

test("a purge leaves what was chosen for a chat before its latest message, and an erasure doesn't", async () => {
  await dbService.addConversation({ chatId: CHAT });
  await dbService.saveVoiceFilter("deep", CHAT);
  const choice = {
    conversationId: CHAT,
    type: "voiceFilter",
    user: ME,
    created: at(1),
    time: at(1),
  };
  await dbService.noteIfLatest(choice, "setting", ME);
  // Tries the pin anew on each call, with the early time `at(1)`. The result therefore tells
  // whether a choice from before the latest message is still accepted, as well as whether the
  // voice filter is still there.
  const held = async () => {
    await dbService.setPin(CHAT, at(1), ME);
    const chat = await dbService.getConversationsbyId(CHAT);
    const [voice] = await dbService.getProtections(ME);
    return [chat?.chatPinTime, voice?.chosenAt];
  };
  await storeMessage(ME, Number(at(2)), { user: FRIEND, type: "text" });
  expect(await dbService.purgeMessages(ME, 3600)).toHaveLength(1);
  expect(await held()).toEqual([at(1), Number(at(1))]);
  await dbService.eraseChatUpTo(CHAT, { upTo: Number(at(2)), keepsChat: true }, ME);
  // The erasure reaches up to `at(2)`, so the pin from `at(1)` is refused and the filter's time is
  // back to 0.
  expect(await held()).toEqual(["", 0]);
});

test("a purge leaves the chat that somebody is reading, whose messages have just come", async () => {
  await storeMessage(ME, getAccurateTime() - 2 * HOUR_MS, { renderTime: 1 });
  // `purgeMessages` leaves the chat in front out of each lot, and an empty string means that there
  // is none. The message is old and read, so nothing else spares it.
  chatInFront.set(CHAT);
  onTestFinished(() => chatInFront.set(""));
  expect(await dbService.purgeMessages(ME, 3600)).toEqual([]);
  chatInFront.set("");
  expect(await dbService.purgeMessages(ME, 3600)).toHaveLength(1);
});

test("the first purge of years lets others write in between, and leaves out no chat", async () => {
  // Spreads 15,000 messages over seven chats, one of which has an empty id. Six chats get 2143
  // messages and `group-6` gets 2142. With lots of 5000, the first takes the empty id to `group-2`
  // (6429), the second `group-3` to `group-5` (6429), and the third the rest.
  await write(
    `WITH RECURSIVE counter(n) AS (SELECT 0 UNION ALL SELECT n + 1 FROM counter LIMIT 15000)
     INSERT INTO messages (isMessageFor, conversationId, created, type)
     SELECT ?, iif(n % 7, 'group-' || (n % 7), ''), 1600000000000 + n, 'text' FROM counter`,
    [ME],
  );
  await storeMessage(ME, getAccurateTime());
  // Not awaited yet, so that the spy is in place before the lots are committed.
  const purged = dbService.purgeMessages(ME, 3600);
  const commits = vi.spyOn(await getDB(), "transaction");
  expect(await purged).toHaveLength(15_000);
  expect(commits.mock.calls.length).toBeGreaterThan(1);
  expect(await findRows("messages", { isMessageFor: ME })).toHaveLength(1);
});

test("a purge that fails halfway leaves no count or preview of what is gone", async () => {
  // `n` runs from 0 to 5000, so `first` gets 5000 messages, exactly one lot, and `second` gets
  // one. Lots follow the order of the chat ids, so `first` is committed before the trigger stops
  // `second`.
  await write(
    `WITH RECURSIVE counter(n) AS (SELECT 0 UNION ALL SELECT n + 1 FROM counter LIMIT 5001)
     INSERT INTO messages (isMessageFor, conversationId, created, time, type, renderTime)
     SELECT ?, iif(n < 5000, 'first', 'second'), 1600000000000 + n, 1600000000000 + n, 'text', 0
     FROM counter`,
    [ME],
  );
  for (const chatId of ["first", "second"]) setChatCountInPreferences(chatId, 1, ME);
  await write(
    `CREATE TRIGGER keep BEFORE DELETE ON messages WHEN OLD.conversationId = 'second'
     BEGIN SELECT RAISE(ABORT, 'full'); END`,
  );
  await expect(dbService.purgeMessages(ME, 3600)).rejects.toThrow("full");
  expect(await findRows("messages", { isMessageFor: ME })).toHaveLength(1);
  const counts = ["first", "second"].map((chatId) => prefs.unreadCount.of(chatId, ME).get());
  // The count follows what is really gone: `first` has lost its messages, while `second` still has
  // its unread one.
  expect(counts).toEqual([0, 1]);
});
