/*
 * Damages an installed database on purpose, by dropping tables, columns, indexes or rows of
 * `version`, then opens it again and checks what the installer and the migrations make of it. Most
 * tests do so through a restart, while those of single migrations call `checkUpgradedVersion` on
 * the open connection. Every drop also raises SQLite's own count of schema changes, so the mark in
 * the file no longer fits and the next start does the full work. The expected result is mostly a
 * snapshot of the schema taken before the damage.
 */
import { Folder, startOn } from "@testing/browserFolder";
import { killApp, ME, phone, restartDatabase, withFreshDatabase } from "@testing/database";
import { expectFaults } from "@testing/faults";
import { LONG_CHAT } from "@testing/longChat";
import { expect, onTestFinished, test, vi } from "vitest";
import { toChatDetails } from "@/wire/records/conversation";
import { friendFrom } from "@/wire/records/friend";
import { addUser } from "../accounts/users";
import { closeDB, getDB } from "../engine/connection";
import { readCount, readRows, write } from "../engine/execute";
import { initDb, proceedDatabaseBackup } from "../engine/lifecycle";
import { openDatabaseFile } from "../engine/open";
import { emptyLog } from "../engine/traces";
import { readSetting, writeSetting } from "../settings/settings";
import { type TableName, tableNames } from "./catalogue";
import { installSchema, isUpgrading } from "./install";
import { checkUpgradedVersion, type Migrations, migrations } from "./migrations";

withFreshDatabase();

/**
 * Sorted by name, since whatever is made anew comes later in `sqlite_master` than it did in the
 * first install.
 */
const schema = () => readRows("SELECT type, name FROM sqlite_master ORDER BY name");

test("a first install that was killed midway is finished by the next start", async () => {
  const whole = await schema();
  // Dropping a table takes its indexes along, so these have to come back too. Without `version`,
  // the file no longer tells which upgrades it has had.
  for (const table of ["messages", "friends", "version"]) await write(`DROP TABLE ${table}`);
  await write("DROP INDEX settings_byName");
  await killApp();
  // Two callers at once: both have to resolve, and neither may trip over what the other is making.
  await Promise.all([initDb(), initDb()]);
  expect(await schema()).toEqual(whole);
  expect(await readCount("SELECT max(version) FROM version")).toBe(migrations.version);
});

test("a start with nothing to install asks once, and looks again after any change of the schema", async () => {
  const asked: number[] = [];
  const start = async () => {
    // The connection is fetched before the spies are set, so what opening it asks isn't counted.
    const connection = await getDB();
    const executed = vi.spyOn(connection, "execute");
    const transacted = vi.spyOn(connection, "transaction");
    await installSchema(connection);
    asked.push(executed.mock.calls.length + transacted.mock.calls.length);
    // Without this, the next start would spy on the same spies and add to their old counts.
    vi.restoreAllMocks();
  };
  await start();
  await write("DROP INDEX settings_byName");
  await start();
  await start();
  expect(asked).toEqual([1, expect.any(Number), 1]);
  expect(await schema()).toContainEqual({ type: "index", name: "settings_byName" });
});

test("an older file gains its columns before the first read, and keeps its rows", async () => {
  await writeSetting(ME, "note", "kept");
  await write("ALTER TABLE settings DROP COLUMN dateAdded");
  await write("ALTER TABLE stickers DROP COLUMN sentCount");
  await restartDatabase();
  const connection = await getDB();
  // Asked of the connection itself, right after the restart, so the install must already have
  // added both columns. SQLite resolves the names before it looks for rows, so a missing column
  // fails even where `stickers` is empty.
  await connection.execute({ sql: "SELECT dateAdded, sentCount FROM settings, stickers" });
  expect(await readSetting(ME, "note")).toBe("kept");
});

/**
 * By table, what every release has given a row. Older files have rows with no more than that, and so do backups and
 * linked devices, so a later column that is `NOT NULL` needs a `DEFAULT`.
 */
const ALWAYS_GIVEN: Partial<Record<TableName, string>> = {
  erasedMessages: "erasedFor, chatId, messageId, author, erasedAt",
  erasures: "erasedFor, chatId, upTo, keptOutUpTo",
  reactions: "conversationId, messageId, sender, reactionFor",
  groupKeys: "groupId, chatId, privateKey, publicKey, secretKey, created, dateAdded",
  conversations: "chatId, isChatFor",
  wallpapers: "isWallpaperFor",
  groupCategoryInterest: "categoryId",
  sentStickers: "sentBy, sentCode",
  user: "userNumber, userName, udid, password, publicKey",
  rememberAccounts: "userNumber, userName, password",
  lockedAccounts: "userNumber",
  lockedPasswords: "userNumber",
  dailyLimits: "userNumber",
  friends: "userNumber, friendOf, secretKey",
};

test.each(tableNames)("%s takes the rows of earlier releases", async (table) => {
  const given = ALWAYS_GIVEN[table];
  // Each name becomes an empty string: `chatId, isChatFor` gives `('', '')`. A table that isn't
  // listed gets a row of nothing but defaults, so there any `NOT NULL` column without a `DEFAULT`
  // fails.
  const row = given ? `(${given}) VALUES (${given.replace(/\w+/g, "''")})` : "DEFAULT VALUES";
  await write(`INSERT INTO ${table} ${row}`);
});

/** Screens read chats and friends from copies in the preferences, which lack a new field until the next change. */
test("a later column says of an earlier release's row what a copy without it says", async () => {
  await write(`INSERT INTO conversations (${ALWAYS_GIVEN.conversations}) VALUES ('', '')`);
  await write(`INSERT INTO friends (${ALWAYS_GIVEN.friends}) VALUES ('', '', '')`);
  const [chat] = await readRows("SELECT * FROM conversations");
  const [friend] = await readRows("SELECT * FROM friends");
  // The row has a number from the engine, which a copy made of nothing lacks, so it is levelled to
  // 0 before comparing.
  expect(toChatDetails({ ...chat, id: 0 })).toEqual(toChatDetails({}));
  // For these three the row's own defaults are expected, whatever `friendFrom` makes of a missing
  // field. For every other field the two have to agree.
  const alwaysCopied = { hideDS: true, hideQuon: true, callingMedium: "old" };
  expect(friendFrom({ ...friend })).toEqual({ ...friendFrom({}), ...alwaysCopied });
});

test("writers that miss columns at the same time all get them by their exact names", async () => {
  await write("ALTER TABLE user DROP COLUMN pinLength");
  await write("ALTER TABLE user DROP COLUMN hideQuon");
  // SQLite has no `ADD COLUMN IF NOT EXISTS`, so a writer that adds what the other has just added
  // would get an error, which must not reach its caller.
  const users = await Promise.all(
    [ME, "999999999"].map((userNumber) => addUser({ userNumber, pinLength: 6, hideQuon: false })),
  );
  for (const user of users) expect(user).toMatchObject({ pinLength: 6, hideQuon: false });
  // `pinLen` is only the beginning of a real name. It must stay an error, and not pass for a
  // column that can be added.
  await expect(write("UPDATE user SET pinLen = 1")).rejects.toMatchObject({ code: 5 });
});

test("an update makes way for itself on a disk that the copies have filled", async () => {
  await write("ALTER TABLE settings DROP COLUMN dateAdded");
  await write("DROP INDEX settings_byName");
  await proceedDatabaseBackup();
  await closeDB();
  phone.setDatabaseSpace(0);
  await restartDatabase();
  // `INDEXED BY` makes SQLite refuse the query where the index is missing, so this one read proves
  // both the column and the index.
  await readRows("SELECT dateAdded FROM settings INDEXED BY settings_byName WHERE settingFor = ''");
});

test("an update opens a phone that is full to the last byte, and is finished once there is room", async () => {
  let folder = new Folder();
  /** The next run, on what the last one has stored. */
  async function startWith(spaceLeft: number): Promise<void> {
    folder = folder.copy();
    folder.spaceLeft = spaceLeft;
    // The new database has to be in place before `initDb` opens it, and the old connection closed,
    // or the run would go on with the old folder.
    Object.assign(phone, { database: await startOn(folder) });
    await closeDB();
    await initDb();
  }
  await startWith(Number.POSITIVE_INFINITY);
  const whole = await schema();
  // Its indexes are larger than the room that the log has of its own.
  await write(LONG_CHAT, [ME, "chat".repeat(100), "2"]);
  for (const table of ["groupNotes", "sentStickers", "wallpapers"])
    await write(`DROP TABLE ${table}`);
  for (const index of ["messages_byType", "messages_byTime"]) await write(`DROP INDEX ${index}`);
  await write("ALTER TABLE settings DROP COLUMN dateAdded");
  await emptyLog();
  folder.spaceLeft = 0;
  // Ends only by the error of a full disk. The lengths shrink from call to call, so that smaller
  // rows use up the gaps that larger ones leave.
  const fill = async (length: number) => {
    for (;;) await write("INSERT INTO messages (content) VALUES (?)", ["x".repeat(length)]);
  };
  for (const length of [300_000, 3000, 10]) await expect(fill(length)).rejects.toThrow(/full/);

  // Twice, because a start that lacks an index leaves no mark: the second goes through the whole
  // install again, and must open the app just as well.
  for (let start = 0; start < 2; start++) {
    await startWith(0);
    await readRows("SELECT settings.dateAdded FROM settings, groupNotes, sentStickers, wallpapers");
    expect(await schema()).not.toContainEqual({ type: "index", name: "messages_byType" });
    // SQLite itself would refuse a query that names a missing index, yet `readRows` still has to
    // give all its rows.
    const byType = "SELECT 1 FROM messages INDEXED BY messages_byType WHERE type = 'image'";
    expect(await readRows(byType)).toHaveLength(2000);
  }
  await startWith(500_000);
  // What doesn't suffice for an index is left to messages.
  expect(folder.spaceLeft).toBeGreaterThan(400_000);
  await startWith(Number.POSITIVE_INFINITY);
  expect(await schema()).toEqual(whole);
});

test("whoever waits for an update is told so, and one that is cut short goes on from there", async () => {
  const told: boolean[] = [];
  onTestFinished(isUpgrading.subscribe(() => told.push(isUpgrading.get())));
  await restartDatabase();
  // The mark fitted, so `installSchema` returned before it touched the store.
  expect(told).toEqual([]);

  const whole = await schema();
  // The first index that is made, and one of the last, whose name is taken.
  await write("DROP INDEX messages_byType");
  await write("DROP INDEX settings_byName");
  // Tables and indexes share their names in SQLite, so `IF NOT EXISTS` doesn't help and making the
  // index fails. That isn't a full disk, so `fits` throws it on and the start is rejected.
  await write("CREATE TABLE settings_byName (id)");
  await expect(restartDatabase()).rejects.toThrow("settings_byName");
  const connection = await openDatabaseFile();
  // Each index is made by a statement of its own, so the first one outlives the failure of a later
  // one. In a single transaction it would be gone.
  await connection.execute({ sql: "SELECT 1 FROM messages INDEXED BY messages_byType" });
  await connection.execute({ sql: "DROP TABLE settings_byName" });
  await connection.close();
  await restartDatabase();
  expect(await schema()).toEqual(whole);
  // One pair for each of the two starts that had work to do. The failed one also ends with false,
  // thanks to the `finally`.
  expect(told).toEqual([true, false, true, false]);
});

test("a failed migration step leaves no trace and is taken up again", async () => {
  expectFaults(/no such table: nowhere/);
  const mark = (name: string) => ({ sql: "INSERT INTO currentUser VALUES (?)", params: [name] });
  const steps = (last: string): Migrations => ({
    version: 3,
    upgrades: { to_v1: [mark("one")], to_v2: [mark("two")], to_v3: [mark("three"), { sql: last }] },
  });
  const marks = async () => (await readRows("SELECT * FROM currentUser")).flatMap(Object.values);
  // Takes the file back to version 1, so `to_v1` must not run again and "one" never appears.
  await write("DELETE FROM version WHERE version > 1");

  await checkUpgradedVersion(await getDB(), steps("DELETE FROM nowhere"));
  // The failed step had already written "three", but it shares a transaction with the statement
  // that failed. The step before it stays.
  expect(await marks()).toEqual(["two"]);
  await checkUpgradedVersion(await getDB(), steps("DELETE FROM settings"));
  // The same steps once more: a step that is done must not leave a second "three".
  await checkUpgradedVersion(await getDB(), steps("DELETE FROM settings"));
  expect(await marks()).toEqual(["two", "three"]);
});

test("an upgrade takes the chats' keys off the files that have been opened", async () => {
  const insert = "INSERT INTO messages (created, mediaHash, isMediaDownloaded) VALUES";
  await write(`${insert} ('1', 'key', 1), ('2', 'key', 0)`);
  await write("DELETE FROM version WHERE version > 2");
  await checkUpgradedVersion(await getDB());
  const keys = await readRows("SELECT mediaHash FROM messages ORDER BY created");
  // The file of the second message hasn't been fetched yet, so its key is still needed.
  expect(keys).toEqual([{ mediaHash: null }, { mediaHash: "key" }]);
});

test("an upgrade forgets who was sent what has been erased since", async () => {
  await write("INSERT INTO messages (conversationId, created) VALUES ('group', '1')");
  await write(
    "INSERT INTO messageDeliveryReports (chatId, messageId) VALUES ('group', '1'), ('group', '2')",
  );
  await write("DELETE FROM version WHERE version > 3");
  await checkUpgradedVersion(await getDB());
  // The report on '2' goes because no message of that name is stored in the chat.
  expect(await readRows("SELECT messageId FROM messageDeliveryReports")).toEqual([
    { messageId: "1" },
  ]);
});

test("an upgrade forgets the reactions to what has been erased since", async () => {
  const insert = "INSERT INTO messages (isMessageFor, conversationId, created, type";
  await write(`${insert}) VALUES ('1', 'chat', '1', 'text')`);
  await write(`${insert}, isDeleted, isMsgDeleted, reactions) VALUES
    ('1', 'chat', '2', 'text', 1, 1, '{"heart":["2"]}')`);
  // One reaction for each case: '4' is to a message that stands, '5' to one whose row is only
  // marked as deleted, '6' to one that has no row at all. Only '4' may stay.
  await write(`${insert}, metaData) VALUES
    ('1', 'chat', '4', 'reaction', '{"reactedMessageId":"1"}'),
    ('1', 'chat', '5', 'reaction', '{"reactedMessageId":"2"}'),
    ('1', 'chat', '6', 'reaction', '{"reactedMessageId":"3"}')`);
  await write(`INSERT INTO reactions (reactionFor, conversationId, messageId, sender) VALUES
    ('1', 'chat', '1', '2'), ('1', 'chat', '2', '2'), ('1', 'chat', '3', '2')`);
  await write("DELETE FROM version WHERE version > 4");
  await checkUpgradedVersion(await getDB());
  expect(await readRows("SELECT created FROM messages ORDER BY created")).toEqual(
    ["1", "2", "4"].map((created) => ({ created })),
  );
  expect(await readRows("SELECT messageId FROM reactions")).toEqual([{ messageId: "1" }]);
  // The deleted message keeps its row, so the reactions written in that row have to be emptied as
  // well.
  expect(await readCount("SELECT count(*) FROM messages WHERE reactions <> ''")).toBe(0);
});
