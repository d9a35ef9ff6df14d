/*
 * Takes a snapshot through a whole restore: tests store rows, build the backup with snapshotOf,
 * mostly empty the tables or change them, then hand the file to applyRestoreFromFile and compare
 * what the database holds. Tests that need changes made since the snapshot lay them in the
 * source's folder with journalOf before restoring, or fetch them later with
 * applyMissedPendingChanges. The key and the restore source are saved anew before each test.
 * Whether emptyDatabase runs matters: with it the rows arrive on a bare phone, without it they
 * meet the rows that are already there.
 */
import {
  FRIEND,
  ME,
  OTHER,
  phone,
  restartDatabase,
  signInAs,
  withFreshDatabase,
} from "@testing/database";
import { expectFaults } from "@testing/faults";
import {
  at,
  CHAT,
  GROUP,
  listReaction,
  moments,
  OTHER_CHAT,
  own,
  received,
  store,
} from "@testing/messages";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { backupSecrets } from "@/core/prefs/backupPrefs";
import { dbService } from "@/db";
import { changeConversation } from "@/db/conversations/change";
import { getDB } from "@/db/engine/connection";
import { installTables } from "@/db/schema/install";
import { migrations } from "@/db/schema/migrations";
import type { SqlParam } from "@/device";
import { NO_VOICE_FILTER } from "@/device/voices/names";
import { setTimer } from "@/groups/actions/settings";
import { chooseAllowDownload, chooseVoiceFilter } from "@/messaging/chats/settings";
import { setFavorite } from "@/services/contacts/favorites";
import { looksOf, saveForChat } from "@/services/wallpapers/choice";
import { photoWallpaper } from "@/services/wallpapers/descriptor";
import { keepPhoto, removePhoto, usesOf } from "@/services/wallpapers/photos";
import { setPinned } from "@/ui/home/actions/marks";
import { chatOfGroups, createChatID } from "@/wire/chatId";
import { EMsgTypes } from "@/wire/enums";
import type { OWN_CHOICES } from "@/wire/records/conversation";
import { appendChange, getPendingChangesFilePath } from "../journal/file";
import { BACKUP_TRAIL_OBJECT, getBackupDir } from "../names";
import { buildBackupDatabase, pruneOldBackups } from "../snapshot/build";
import { BACKUP_SNAPSHOT_TABLES } from "../snapshot/tables";
import { setRestoreSource } from "../state/restore";
import { getLastRestoreFailureCode } from "./failure";
import { applyRestoreFromFile } from "./merge";
import { applyMissedPendingChanges } from "./replay";

/**
 * 64 hexadecimal characters. journalOf writes with this same key, so the restore can read the
 * journal with what is saved for the account.
 */
const KEY = "5e".repeat(32);
const TRAIL_FOLDER = "/documents/handedOver";

withFreshDatabase();
// Both accounts get the same key. A snapshot of one therefore opens for the other as well, and
// only the account named in the rows can keep them apart.
beforeEach(async () => {
  for (const account of [ME, OTHER]) {
    await backupSecrets.secretKey.of(account).save(KEY);
    // From a folder, so that the journal needs no server.
    await setRestoreSource(account, "vemmo", TRAIL_FOLDER);
  }
});

const addChat = (chatId: string) =>
  dbService.addConversation({ chatId, chatContainIDs: [ME, FRIEND], updated: at(0) });

/**
 * The file is read into memory before pruneOldBackups runs, so the Blob that a test keeps doesn't
 * depend on what the pruning leaves on disk. A build that yields anything but an object stops the
 * test here instead of passing for a backup.
 */
async function snapshotOf(account: string): Promise<Blob> {
  const snapshot = await buildBackupDatabase(account);
  if (typeof snapshot !== "object") throw new Error("There is no snapshot");
  const content = await phone.files.read(snapshot.path);
  await pruneOldBackups(account);
  return content;
}

/** As after the loss of a phone: the same key, and nothing else. */
async function emptyDatabase(): Promise<void> {
  // Only the tables that a snapshot carries are emptied, whichever account their rows belong to.
  // The saved key and restore source stay, and the restore needs both.
  const db = await getDB();
  for (const { table } of BACKUP_SNAPSHOT_TABLES) await db.execute({ sql: `DELETE FROM ${table}` });
  dbService.clearVariables();
}

/**
 * A function, so that the folder is asked for as a test runs and not as the module loads.
 */
const PATH = () => `${getBackupDir()}/atlas_restore_${ME}_1.sqlite`;

/**
 * The file is written anew for each call, so a second restore doesn't depend on what the first
 * left at the path. A failed restore resolves with false and doesn't throw; its reason is in
 * getLastRestoreFailureCode.
 */
async function restore(snapshot: Blob, account = ME): Promise<boolean> {
  await phone.files.write(PATH(), snapshot);
  return applyRestoreFromFile(PATH(), account);
}

/**
 * Reads as the account that is signed in, so a test with two accounts has to sign in before it
 * looks. The numbers it yields are those that were given to received and own.
 */
const shown = async (chatId = CHAT) => moments(await dbService.getMessagebyChatId(chatId));

/**
 * Counts straight from the tables, over all accounts, so a duplicate or a leftover shows even
 * where the lists of the app would hide it.
 */
async function allRows() {
  const db = await getDB();
  const counts: Record<string, unknown> = {};
  for (const table of ["messages", "conversations", "reactions", "groupKeys", "callLogs"]) {
    const { rows } = await db.execute<{ n: number }>({ sql: `SELECT count(*) AS n FROM ${table}` });
    counts[table] = rows[0]?.n;
  }
  return counts;
}

test("a history comes back once, however often it is restored, without what was to vanish", async () => {
  await addChat(CHAT);
  // Of these four only 1 and 2 may come back: 3 is a bubble, and the picture at 4 may be viewed
  // once. That is why two messages are counted below.
  await store(received(1), own(2), received(3, { messageType: "bubble" }));
  await store(received(4, { type: "image", metaData: { viewOnce: true } }));
  await dbService.addGroupKeyToDb(GROUP, { privateKey: "a", publicKey: "b", sharedKey: "c" });
  await listReaction(at(1), "👍");
  const snapshot = await snapshotOf(ME);
  await emptyDatabase();

  // Nothing is emptied between the rounds, so the second one meets the rows of the first. A merge
  // that didn't recognise them would count 4 messages where 2 are expected.
  for (const _again of [1, 2]) {
    expect(await restore(snapshot)).toBe(true);
    expect(await shown()).toEqual([1, 2]);
    expect(await allRows()).toMatchObject({
      messages: 2,
      conversations: 1,
      reactions: 1,
      groupKeys: 1,
    });
  }
  expect((await dbService.getConversations()).map(({ chatId }) => chatId)).toEqual([CHAT]);
  // The rows alone don't prove this: what a chat gives as its last message has to follow the
  // restore too. It is 2, the newest that came back.
  expect(dbService.getLastMessageForChatInPreferences(CHAT)?.created).toBe(at(2));
});

test("an older backup brings nothing back that a purge has taken, and makes no message younger or older", async () => {
  await addChat(CHAT);
  await store(received(1), own(2));
  const snapshot = await snapshotOf(ME);
  // The same purge runs twice. At first it takes 2 alone, and once the clock stands three hours
  // ahead it takes 1 as well.
  const purge = () => dbService.purgeMessages(ME, 3600);
  // As after a month, when the markers have been dropped.
  const forgetMarkers = async () => (await getDB()).execute({ sql: "DELETE FROM erasedMessages" });
  expect(moments(await purge())).toEqual([2]);
  await forgetMarkers();
  // As if the older one had come on another phone alone, after this purge.
  await (await getDB()).execute({ sql: "DELETE FROM messages" });
  // Message 1 is missing here as well, but no purge took it, so it returns. Message 2 must stay
  // away although its marker is gone, so the restore can't rely on markers alone.
  expect(await restore(snapshot)).toBe(true);
  expect(await shown()).toEqual([1]);

  // With the tables empty, nothing holds 2 back any longer: the purge below finds both messages.
  // Had the restore given them the present moment as their age, the purge would leave them, in
  // spite of the clock.
  await emptyDatabase();
  const clock = vi.spyOn(Date, "now").mockReturnValue(Date.now() + 3 * 3_600_000);
  onTestFinished(() => clock.mockRestore());
  expect(await restore(snapshot)).toBe(true);
  expect(moments(await purge())).toEqual([1, 2]);
  await forgetMarkers();
  expect(await restore(snapshot)).toBe(true);
  expect(await shown()).toEqual([]);
});

test("a backup by an earlier release, which lacked a column and a table, comes back", async () => {
  await store(received(1));
  // Puts a row into the table that loses a column below, so the restore has to carry an actual row
  // across the difference and not just an empty table.
  await dbService.eraseChatUpTo(OTHER_CHAT, { upTo: Number(at(0)) }, ME);
  const db = await getDB();
  await db.execute({ sql: "ALTER TABLE erasures DROP COLUMN seenUpTo" });
  await db.execute({ sql: "DROP TABLE groupKeys" });
  const snapshot = await snapshotOf(ME);
  // The live database gets its column and table back before it is emptied and merged into. The
  // snapshot keeps the old shape, and mergeOf selects the columns of the present schema from it,
  // so they have to be added there before the merge.
  await installTables(db);
  await emptyDatabase();
  expect(await restore(snapshot)).toBe(true);
  expect(await shown()).toEqual([1]);
});

test("the rows of an earlier release's backup are upgraded, and those of this one's aren't again", async () => {
  const file = { type: "image", content: "Yarvo/a.jpg" };
  await store(received(1), received(2, file), received(3, file));
  const db = await getDB();
  // The change is pasted into the statement as SQL, which is why an apostrophe within a value is
  // doubled.
  const set = (change: string, second: number) =>
    db.execute({ sql: `UPDATE messages SET ${change} WHERE created = '${at(second)}'` });
  await set(`isDeleted = 1, isMsgDeleted = 1, reactions = '{"heart":["2"]}'`, 1);
  await set("isMediaDownloaded = 1, mediaHash = 'the whole chat''s'", 2);
  await set("isMediaDownloaded = 1, mediaHash = 'file:its own'", 3);
  const readRows = async () =>
    (await db.execute({ sql: "SELECT reactions, mediaHash FROM messages ORDER BY created" })).rows;
  // Still holds the reactions of 1 and the hash of 2, which an upgrade would wipe. The last
  // expectation rests on that: if the upgrade ran on the current backup, these values would be
  // lost.
  const before = await readRows();

  const current = await snapshotOf(ME);
  // A snapshot notes the version of its database. Without a row here it has none, bringUpToDate
  // takes that as 0, and the upgrades run from the start. The snapshot built just before still
  // carries its version.
  await db.execute({ sql: "DELETE FROM version" });
  const earlier = await snapshotOf(ME);
  await emptyDatabase();
  expect(await restore(earlier)).toBe(true);
  expect(await readRows()).toEqual([
    { reactions: "", mediaHash: null },
    { reactions: "", mediaHash: null },
    { reactions: "", mediaHash: "file:its own" },
  ]);
  await emptyDatabase();
  expect(await restore(current)).toBe(true);
  expect(await readRows()).toEqual(before);
});

test("rows that fail to be upgraded come all the same, and the next start upgrades them", async () => {
  expectFaults(/no such table: nowhere/);
  await store(received(1, { type: "image", content: "Yarvo/a.jpg" }));
  const db = await getDB();
  await db.execute({ sql: "UPDATE messages SET isMediaDownloaded = 1, mediaHash = 'the chat''s'" });
  // The snapshot can now name no version above 2, so the step to_v3 is still due for its rows.
  // That is the step which is made to fail below.
  await db.execute({ sql: "DELETE FROM version WHERE version > 2" });
  const snapshot = await snapshotOf(ME);
  await emptyDatabase();
  // Runs while the real upgrades are still in place, so the broken step meets the restored rows
  // and not the setting up of the live database.
  await installTables(db);
  const hashes = async () =>
    (await (await getDB()).execute({ sql: "SELECT mediaHash FROM messages" })).rows;

  const { upgrades } = migrations;
  // The migrations object is shared with the code under test, so replacing its field is enough.
  // The original is put back when the test ends, even if an expectation fails before the line that
  // does so.
  migrations.upgrades = { ...upgrades, to_v3: [{ sql: "DELETE FROM nowhere" }] };
  onTestFinished(() => void Object.assign(migrations, { upgrades }));
  expect(await restore(snapshot)).toBe(true);
  expect(await hashes()).toEqual([{ mediaHash: "the chat's" }]);
  migrations.upgrades = upgrades;
  // The upgrade can still happen because the restore committed, together with the rows, the
  // statements that have it run again. Without them this start would take the rows for upgraded,
  // and the old hash would stay.
  await restartDatabase();
  expect(await hashes()).toEqual([{ mediaHash: null }]);
});

// Each case gives what this phone knows of the file and the content expected after the restore.
// The path from the backup is taken where this phone has no file of its own; a file that was
// fetched or opened here keeps its path, and a message that was taken back stays empty.
test.each<[string, string, string]>([
  ["gone from the server", "content = 'https://f/1', isMediaAvailable = 0", "Yarvo/there.m4a"],
  [
    "never fetched here",
    "content = 'https://f/1', isMediaDownloaded = 0, mediaProgress = 0",
    "Yarvo/there.m4a",
  ],
  [
    "fetched here and not opened",
    "content = 'Yarvo/a.sealed', isMediaDownloaded = 0",
    "Yarvo/a.sealed",
  ],
  ["opened here", "content = 'Yarvo/here.m4a'", "Yarvo/here.m4a"],
  ["taken back by its author", "content = '', isMediaAvailable = 0, isMsgDeleted = 1", ""],
])("a file that was opened on the other phone, and is %s", async (_, here, content) => {
  await store(received(1, { type: "voice", content: "Yarvo/there.m4a" }));
  const db = await getDB();
  await db.execute({ sql: "UPDATE messages SET isMediaDownloaded = 1, mediaProgress = 100" });
  const snapshot = await snapshotOf(ME);
  // Nothing is emptied, so the message is in both places and the table's onConflict decides. What
  // a case doesn't set keeps its value from before the snapshot: "opened here" changes the content
  // alone, so the file still counts as downloaded.
  await db.execute({ sql: `UPDATE messages SET ${here}` });
  expect(await restore(snapshot)).toBe(true);
  expect((await db.execute({ sql: "SELECT content FROM messages" })).rows).toEqual([{ content }]);
});

test("two accounts on one phone stay apart", async () => {
  await store(received(1));
  signInAs(OTHER);
  await store(received(2));
  const snapshot = await snapshotOf(OTHER);
  signInAs(ME);
  // The restore succeeds and yet adds nothing, since mergeOf takes only rows that bear the account
  // it was called for. Message 2 is still there for its owner, who was never emptied.
  expect(await restore(snapshot, ME)).toBe(true);
  expect(await shown()).toEqual([1]);
  signInAs(OTHER);
  expect(await shown()).toEqual([2]);
});

/** As many messages as it takes for several slices. */
const MANY = 5000;

// Each commit leaves a trace in four places that must agree. After 3 commits there are still 5001
// messages, the newest is 5003 (3 added), the lowest above zero is 4 (3 removed), and the first
// and the last both hold "3". A snapshot that mixed two moments would break one of these.
test("a snapshot is of one moment, while the app goes on writing", async () => {
  const db = await getDB();
  const insert = `INSERT INTO messages (isMessageFor, conversationId, created, user, type, content)`;
  // Counts from 0 up to and including MANY, which makes 5001 rows.
  await db.execute({
    sql: `WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i < ?)
      ${insert} SELECT ?, ?, i, ?, 'text', '' FROM n`,
    params: [MANY, ME, CHAT, FRIEND],
  });
  await db.execute({
    sql: `INSERT INTO reactions (reactionFor, conversationId, messageId, sender, emoji)
      SELECT isMessageFor, conversationId, created, user, 'like' FROM messages`,
  });
  // Reactions change this far ahead of the deletions, so that they belong to messages which are
  // still there: as message 1 goes, the reaction to 501 changes.
  const ahead = 500;
  let isDone = false;
  // Not awaited, so that the loop below writes while the snapshot is being built. The flag is set
  // on failure too, or the loop would never end.
  const building = snapshotOf(ME).finally(() => {
    isDone = true;
  });
  // Each commit adds one message, removes one and writes its number into the first and the last.
  for (let n = 1; !isDone; n++) {
    const created = MANY + n;
    await db.transaction([
      { sql: `${insert} VALUES (?, ?, ?, ?, 'text', '')`, params: [ME, CHAT, created, FRIEND] },
      { sql: "DELETE FROM messages WHERE created = ?", params: [String(n)] },
      { sql: "UPDATE messages SET content = ? WHERE created IN ('0', ?)", params: [n, MANY] },
    ]);
    // Stored after the commit and not within it, so a snapshot may fall between the two.
    await listReaction(String(ahead + n), "heart");
  }
  const snapshot = await building;
  await emptyDatabase();
  expect(await restore(snapshot)).toBe(true);
  const { rows } = await db.execute({
    sql: `SELECT count(*) AS messages, max(CAST(created AS INTEGER)) - ${MANY} AS added,
      min(iif(created > 0, CAST(created AS INTEGER), NULL)) - 1 AS removed,
      group_concat(DISTINCT nullif(content, '')) AS contents FROM messages`,
  });
  const added = Number(rows[0]?.added);
  // With 0 no commit would have come before the snapshot's moment, and the equalities below would
  // hold without proving anything.
  expect(added).toBeGreaterThan(0);
  expect(rows).toEqual([{ messages: MANY + 1, added, removed: added, contents: String(added) }]);
  // The last may have been stored after that moment.
  const old = await db.execute({
    sql: `SELECT messageId FROM reactions WHERE emoji = 'like'
      AND CAST(messageId AS INTEGER) > ?1 AND CAST(messageId AS INTEGER) < ?1 + ?2`,
    params: [ahead, added],
  });
  expect(old.rows).toEqual([]);
});

/** A journal as it lies beside a backup. */
async function journalOf(...changes: [sql: string, params: SqlParam[]][]): Promise<void> {
  // Appended one after another, because their order is the order in which they were made. The file
  // is then moved to where the restore source of the account points.
  for (const [sql, params] of changes) await appendChange(ME, KEY, sql, params);
  await phone.files.move(getPendingChangesFilePath(ME), `${TRAIL_FOLDER}/${BACKUP_TRAIL_OBJECT}`);
}

/**
 * Takes two parameters, the account first and then the chat, so the lists of values below begin
 * with these unless the statement sets something before.
 */
const inChat = "isMessageFor = ? AND conversationId = ?";

test("changes since the snapshot come with it, and no others", async () => {
  await addChat(CHAT);
  await store(received(1), received(2), received(3), received(4, { conversationId: OTHER_CHAT }));
  await addChat(OTHER_CHAT);
  const clearing = `DELETE FROM messages WHERE ${inChat}`;
  await appendChange(ME, KEY, clearing, [ME, CHAT]);
  // The clearing lies before the snapshot: its messages are newer.
  const cleared = Date.now();
  // Waits until the clock has moved on. Within the same millisecond the clearing and the snapshot
  // couldn't be told apart by their times.
  await expect.poll(Date.now).toBeGreaterThan(cleared);
  const snapshot = await snapshotOf(ME);
  const db = await getDB();
  await db.execute({
    sql: "UPDATE messages SET isMessageFor = ? WHERE created = ?",
    params: [OTHER, at(3)],
  });
  // The first three have to take effect, whatever their form: 1 is edited, 2 goes, and the other
  // chat goes with its only message. The last three must not, as they aren't held to one chat: a
  // single one that did would take 1 and 3, or the chat itself, from the result.
  await journalOf(
    [
      `UPDATE messages INDEXED BY messages_byKey SET content = ? WHERE ${inChat} AND created = ?`,
      ["edited", ME, CHAT, at(1)],
    ],
    [
      `DELETE FROM messages WHERE ${inChat} AND created = ? OR created = ? RETURNING *`,
      [ME, CHAT, at(2), at(2)],
    ],
    [`DELETE FROM messages WHERE ${inChat}`, [ME, OTHER_CHAT]],
    ["DELETE FROM conversations WHERE isChatFor = ?", [ME]],
    ["DELETE FROM messages WHERE 1) OR (1", []],
    ["DELETE FROM messages", []],
  );
  await emptyDatabase();
  expect(await restore(snapshot)).toBe(true);
  expect(await shown()).toEqual([1, 3]);
  expect((await dbService.getMessagebyChatId(CHAT))[0]?.content).toBe("edited");
  expect((await dbService.getAllConversations()).map(({ chatId }) => chatId)).toEqual([CHAT]);
});

test("a chat of disappearing messages alone comes back unless it was erased", async () => {
  for (const chatId of [CHAT, OTHER_CHAT]) {
    await addChat(chatId);
    await store(received(1, { conversationId: chatId, messageType: "bubble" }));
  }
  const snapshot = await snapshotOf(ME);
  // In the first chat the one message went by itself, named by its time, as happens when it
  // disappears; the chat stays. In the second the whole chat was cleared, so it must not return.
  await journalOf(
    [`UPDATE messages SET renderTime = 1 WHERE ${inChat}`, [ME, CHAT]],
    [`DELETE FROM messages WHERE ${inChat} AND created = ?`, [ME, CHAT, at(1)]],
    [`DELETE FROM messages WHERE ${inChat}`, [ME, OTHER_CHAT]],
  );
  await emptyDatabase();
  expect(await restore(snapshot)).toBe(true);
  expect((await dbService.getAllConversations()).map(({ chatId }) => chatId)).toEqual([CHAT]);
});

test("changes that could not be had are made later, and spare what has come since", async () => {
  await store(received(1));
  const snapshot = await snapshotOf(ME);
  await journalOf([`DELETE FROM messages WHERE ${inChat}`, [ME, CHAT]]);
  await emptyDatabase();
  // This source names no folder, so there is no way to the journal.
  await setRestoreSource(ME, "cloud");
  // A journal that can't be reached doesn't fail the restore. The message is back for now,
  // although it was deleted after the snapshot.
  expect(await restore(snapshot)).toBe(true);
  expect(await shown()).toEqual([1]);

  // A minute ahead, so that it is surely later than the clearing in the journal. That names the
  // chat as a whole and would otherwise take this message too.
  const later = String(Date.now() + 60_000);
  await store(received(2, { created: later, time: later }));
  await setRestoreSource(ME, "vemmo", TRAIL_FOLDER);
  await applyMissedPendingChanges(ME);
  expect((await dbService.getMessagebyChatId(CHAT)).map(({ created }) => created)).toEqual([later]);
});

test("of what hadn't left, only words to others wait for their author, until a late journal knows better", async () => {
  const isMsgSent = false;
  const notes = createChatID(ME, ME);
  // Six messages that count as unsent, each for another reason. After a restore without the
  // journal, 1 and 5 are marked as not delivered, while 2, 3, 4 and 6 count as sent.
  await store(
    own(1, { isMsgSent }),
    own(2, { isMsgSent, type: EMsgTypes.offlineLock }),
    own(3, { isMsgSent, type: EMsgTypes.voice, conversationId: notes }),
    // Sent, before the server was put back to an earlier copy.
    own(4, { isMsgSent, sentTime: Number(at(4)) }),
    own(5, { isMsgSent, conversationId: GROUP }),
    // Its file has gone up, and the next connection would have marked it.
    own(6, { isMsgSent, type: EMsgTypes.image, content: '{"path":"https://a.example/hill"}' }),
  );
  const snapshot = await snapshotOf(ME);
  await journalOf([
    `UPDATE messages SET isMsgSent = ?, isLastMessageSent = ? WHERE ${inChat} AND created = ?`,
    [true, true, ME, CHAT, at(1)],
  ]);
  await emptyDatabase();
  // Puts the two flags into one word: neither set is "not delivered", and delivered without sent
  // is "waits". The rows come chat by chat, so 3, from the notes, stands after 6, and 5, from the
  // group, comes last.
  const marks = async () => {
    const rows = await Promise.all([CHAT, notes, GROUP].map(dbService.getMessagebyChatId));
    return rows
      .flat()
      .map(({ created, isMsgSent: isSent, isMessageDelivered: isWell }) => [
        Number(created) - Number(at(0)),
        isSent ? (isWell ? "sent" : "in doubt") : isWell ? "waits" : "not delivered",
      ]);
  };
  await setRestoreSource(ME, "cloud");
  expect(await restore(snapshot)).toBe(true);
  const sent = [2, 4, 6, 3].map((ms) => [ms, "sent"]);
  expect(await marks()).toEqual([[1, "not delivered"], ...sent, [5, "not delivered"]]);

  await setRestoreSource(ME, "vemmo", TRAIL_FOLDER);
  await applyMissedPendingChanges(ME);
  // The journal sets 1 to sent but says nothing of isMessageDelivered. "sent" needs both flags, so
  // the mark from the first restore has to be taken off as well.
  expect(await marks()).toEqual([[1, "sent"], ...sent, [5, "not delivered"]]);
});

// Nothing is emptied, so the messages wait both here and in the snapshot. unsentHere changes a row
// only if the snapshot has it as sent or as not delivered; neither holds, and both go on waiting.
// On an emptied phone such a text would come back as not delivered.
test("what is about to leave this phone still does after a restore of its own backup", async () => {
  const waiting = { isMsgSent: false, isMessageDelivered: true };
  await store(own(1, waiting), own(2, { ...waiting, type: EMsgTypes.offlineLock }));
  expect(await restore(await snapshotOf(ME))).toBe(true);
  expect(await dbService.getMessagebyChatId(CHAT)).toMatchObject([waiting, waiting]);
});

test("a chat that the server has listed before the restore gets back what was chosen for it", async () => {
  const choices = { isFavorite: true, background: "sea", chatColors: "green" };
  const rowOf = (chatId: string) => dbService.getConversationsbyId(chatId);
  const addGroup = () => dbService.addConversation({ chatId: GROUP, isGroup: true });
  for (const chatId of [CHAT, OTHER_CHAT]) {
    await addChat(chatId);
    await store(received(5, { conversationId: chatId }));
    await dbService.updateConversationsbyId(chatId, { ...choices, bubbleMessageTimer: 60 });
    await dbService.setPin(chatId, at(5), ME);
    await dbService.saveVoiceFilter("Hacker Filter", chatId);
    await dbService.saveSavingChoice(false, chatId);
  }
  // This pin lies before the clearing at 4 that the server tells of below, so it has to be gone
  // afterwards. The other chat was pinned at 5 and cleared at 1, so its pin returns.
  await dbService.setPin(OTHER_CHAT, at(3), ME);
  await addGroup();
  await dbService.updateConversationsbyId(GROUP, { bubbleMessageTimer: 60 });
  const snapshot = await snapshotOf(ME);
  await emptyDatabase();

  // The server tells each new phone of what was once cleared.
  await dbService.eraseChatUpTo(CHAT, { upTo: Number(at(1)) }, ME);
  await dbService.eraseChatUpTo(OTHER_CHAT, { upTo: Number(at(4)) }, ME);
  for (const chatId of [CHAT, OTHER_CHAT]) await addChat(chatId);
  await addGroup();
  await dbService.addFriend({ userNumber: FRIEND, secretKey: "k", isInMyContacts: true });
  // Chosen on this phone before the restore, so it wins over "sea" from the backup. The fields
  // that nobody touched here are filled in.
  await dbService.updateConversationsbyId(OTHER_CHAT, { background: "hills" });
  expect(await restore(snapshot)).toBe(true);
  const protections = { voiceFilter: "Hacker Filter", isSavingForbidden: true };
  const restored = { ...choices, ...protections, chatPinTime: at(5) };
  // Of two people's timer the server knows how it stands.
  expect(await rowOf(CHAT)).toMatchObject({ ...restored, bubbleMessageTimer: 0 });
  const since = { background: "hills", chatPinTime: "" };
  expect(await rowOf(OTHER_CHAT)).toMatchObject({ ...restored, ...since });
  expect(await rowOf(GROUP)).toMatchObject({ bubbleMessageTimer: 60 });
  // The friend was added without this mark. It has to reach the contact too, and not just the row
  // of the chat.
  expect(await dbService.getFriendByNumber(FRIEND)).toMatchObject({ isFavorite: true });
});

// No chat is added before the snapshot, so the choices have to travel without a row in the list of
// conversations. The chat appears only after the emptying, and the restore must still find it and
// apply them.
test("a chat that was away at the backup gets back how its owner protects himself there", async () => {
  await dbService.saveVoiceFilter("Hacker Filter", CHAT);
  await dbService.saveSavingChoice(false, CHAT);
  await dbService.saveSavingChoice(false, chatOfGroups(ME));
  const snapshot = await snapshotOf(ME);
  await emptyDatabase();
  await addChat(CHAT);
  await dbService.saveSavingChoice(true, chatOfGroups(ME));
  expect(await restore(snapshot)).toBe(true);
  const protections = { voiceFilter: "Hacker Filter", isSavingForbidden: true };
  expect(await dbService.getConversationsbyId(CHAT)).toMatchObject(protections);
  expect(await dbService.maySaveFrom(chatOfGroups(ME)), "as was chosen since").toBe(true);
});

// The deletion comes before the call is known here, so it has to be remembered until the merge
// brings the row. merge drops such calls after its commit.
test("a call that was deleted before a backup brings it comes back in no list", async () => {
  await addChat(CHAT);
  const call = (id: string) => ({
    type: "missedCall",
    content: JSON.stringify({ id, from: FRIEND, status: "missed" }),
  });
  await store(received(1, call("deleted")), received(2, call("kept")));
  const snapshot = await snapshotOf(ME);
  await emptyDatabase();
  // As another device of the account tells it.
  await dbService.deleteCallLog("deleted");
  expect(await restore(snapshot)).toBe(true);
  expect((await dbService.getAllCallLogs()).map(({ id }) => id)).toEqual(["kept"]);
});

/**
 * Empty looks for one chat take back its own background and its own colours at once, so both cases
 * use it.
 */
const followAllChats = async () => saveForChat(GROUP, looksOf(""));

/** Each choice for a chat as a backup may hold it, how its owner takes it back, and what the chat has then. */
const TAKEN_BACK = {
  isFavorite: [true, () => setFavorite(GROUP, false), false],
  chatPinTime: [at(5), () => setPinned(GROUP, false), ""],
  bubbleMessageTimer: [60, () => setTimer(GROUP, 0), 0],
  voiceFilter: ["Hacker Filter", () => chooseVoiceFilter(NO_VOICE_FILTER, GROUP), NO_VOICE_FILTER],
  isSavingForbidden: [true, () => chooseAllowDownload(true, GROUP), false],
  background: ["sea", followAllChats, ""],
  chatColors: ["green", followAllChats, ""],
} satisfies Record<keyof typeof OWN_CHOICES, [unknown, () => Promise<unknown>, unknown]>;

// TAKEN_BACK is checked against the keys of OWN_CHOICES, so a choice that is added there doesn't
// compile until it has a case here.
test.each(Object.entries(TAKEN_BACK))(
  "what was taken back since the backup stays so: %s",
  async (column, [before, takeBack, after]) => {
    // A group, because the timer of a chat of two doesn't come back from a backup anyway, and its
    // case would prove nothing.
    await dbService.addConversation({ chatId: GROUP, isGroup: true });
    await changeConversation(GROUP, { [column]: before }, ME);
    const chosen = async () => (await dbService.getConversationsbyId(GROUP)) ?? {};
    expect(await chosen()).toHaveProperty(column, before);
    const snapshot = await snapshotOf(ME);
    await takeBack();
    // Shows that the taking back had its effect before the restore. The snapshot still holds the
    // earlier value, so the last expectation fails if the restore writes it over the newer one.
    expect(await chosen()).toHaveProperty(column, after);
    expect(await restore(snapshot)).toBe(true);
    expect(await chosen()).toHaveProperty(column, after);
  },
);

test("a photo that was removed since the backup isn't any chat's wallpaper again", async () => {
  await dbService.addConversation({ chatId: GROUP, isGroup: true });
  const photo = await keepPhoto(new Blob(["photo"]), GROUP);
  await saveForChat(GROUP, { ...looksOf(""), wallpaper: photoWallpaper(photo) });
  const snapshot = await snapshotOf(ME);
  // The snapshot still names the photo as the group's wallpaper, and the group is still here, so
  // the restore has an old choice to bring back and must leave it.
  await removePhoto(photo, await usesOf(photo));
  expect(await restore(snapshot)).toBe(true);
  expect(await usesOf(photo)).toEqual({ forAll: false, chatIds: [] });
});

test("a restored group's picture isn't looked for among the files of the other phone", async () => {
  await dbService.addConversation({ chatId: GROUP, isGroup: true, thumbLocalUrl: "there.jpg" });
  const snapshot = await snapshotOf(ME);
  await emptyDatabase();
  expect(await restore(snapshot)).toBe(true);
  // The path belongs to the phone that made the backup and names no file here. The row comes back
  // and this one field comes back empty.
  expect(await dbService.getConversationsbyId(GROUP)).toMatchObject({ thumbLocalUrl: "" });
});

test("what was erased on this phone stays erased, its chat included", async () => {
  await addChat(CHAT);
  await addChat(OTHER_CHAT);
  await store(received(1), received(2), received(3, { conversationId: OTHER_CHAT }));
  const snapshot = await snapshotOf(ME);
  await dbService.deleteMessagebyCreated({ conversationId: CHAT, created: at(1), user: FRIEND });
  // Reaches past message 3, the only one in that chat, so the chat has nothing left and must not
  // return to the list. In the first chat one message was deleted by name, and 2 remains.
  await dbService.eraseChatUpTo(OTHER_CHAT, { upTo: Number(at(10)) }, ME);
  expect(await restore(snapshot)).toBe(true);
  expect(await shown()).toEqual([2]);
  expect((await dbService.getAllConversations()).map(({ chatId }) => chatId)).toEqual([CHAT]);
});

/**
 * Inverting the bits always gives a different byte, 0 becoming 255 for example. The place has to
 * be a whole number within the file, as a typed array ignores a write anywhere else.
 */
const flipped = async (snapshot: Blob, place: number) => {
  const bytes = new Uint8Array(await snapshot.arrayBuffer());
  bytes[place] = ~(bytes[place] ?? 0);
  return new Blob([bytes]);
};

// Each case ends in the code that applyRestoreFromFile notes. A missing key is found before the
// file is opened; the others fail as the snapshot is opened or read by itself, before the merge
// into the live rows.
test.each([
  ["under another key", "cannot-open", () => backupSecrets.secretKey.of(ME).save("0f".repeat(32))],
  ["without a key", "no-key", () => backupSecrets.secretKey.of(ME).remove()],
  ["damaged at its start", "cannot-open", (snapshot: Blob) => flipped(snapshot, 200)],
  [
    "damaged in the middle",
    "cannot-open",
    (snapshot: Blob) => flipped(snapshot, snapshot.size / 2),
  ],
  ["cut short", "cannot-open", async (snapshot: Blob) => snapshot.slice(0, snapshot.size / 2)],
  ["empty", "cannot-open", async () => new Blob()],
])("a backup %s changes nothing", async (_what, code, spoil) => {
  await store(...Array.from({ length: 50 }, (_, ms) => received(ms)));
  const snapshot = await snapshotOf(ME);
  await emptyDatabase();
  // The only message on the phone. If 99 stands alone at the end, the failed restore has neither
  // added rows nor removed any.
  await store(own(99));
  const spoilt = await spoil(snapshot);
  // The cases that change the key yield no Blob, so the sound snapshot is restored under the
  // changed key. The others hand back a spoilt copy.
  expect(await restore(spoilt instanceof Blob ? spoilt : snapshot)).toBe(false);
  expect(getLastRestoreFailureCode()).toBe(code);
  expect(await shown()).toEqual([99]);
});
