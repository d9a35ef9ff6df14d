/*
 * Runs store operations on a fresh store and checks, from SQLite's own query plans, that none of
 * their statements reads more rows than it should. `planOf` records the SQL that an operation
 * sends through `db`, then asks SQLite how it would carry out each statement. `readsAll` picks the
 * plan steps that read too broadly, and the table of operations expects to find none. No timing or
 * amount of data is involved, so a nearly empty store is enough. The last test guards the column
 * order of one table instead, which no query plan would show.
 */
import { newStore } from "@testing/store";
import { expect, test, vi } from "vitest";
import { z } from "zod";
import type { Store } from ".";

/**
 * SQLite returns other columns with each plan step, but only the readable text is used here.
 */
const step = z.object({ detail: z.string() });

const ada = "100000001";

/** The steps that the engine plans for the statements of `operation`. */
async function planOf(operation: (store: Store) => unknown): Promise<string[]> {
  // Created before the spies are set, so statements that build the store aren't recorded. Each
  // operation gets its own store and can't lean on what another has left.
  const store = await newStore();
  const { db } = store;
  // The spies still call the real methods, so the operation truly runs and its later statements
  // see what its earlier ones wrote.
  const [run, has] = [vi.spyOn(db, "run"), vi.spyOn(db, "has")];
  const [all, get] = [vi.spyOn(db, "all"), vi.spyOn(db, "get")];
  // Awaiting covers operations that return a promise. It wouldn't read through a lazy iterable, so
  // entries with such results have to spread them into an array.
  await operation(store);
  // Brings all calls to the form SQL first, then values: `all` and `get` take a row schema before
  // the SQL, which is cut off here.
  const statements = [
    ...[run, has].flatMap(({ mock }) => mock.calls),
    ...[all, get].flatMap(({ mock }) => mock.calls.map(([, ...statement]) => statement)),
  ];
  vi.restoreAllMocks();
  // EXPLAIN QUERY PLAN doesn't carry out the statement, so a DELETE is not repeated. One statement
  // can yield several steps, which end up in one flat list.
  return statements.flatMap(([sql, ...values]) =>
    db.all(step, `EXPLAIN QUERY PLAN ${sql}`, ...values).map(({ detail }) => detail),
  );
}

/** A table, or the posts of a group, or of one of its authors. */
const readsAll = (detail: string) =>
  /^SCAN (?!json_each|CONSTANT|\(subquery)|(groupPosts|theirs) .*\(groupId=\?( AND sender=\?)?\)/.test(
    detail,
  );

test.each<[string, (store: Store) => unknown]>([
  ["clearing out", (store) => store.sweep()],
  ["looking for backups of closed accounts", (store) => store.backupObjects.removeForgotten()],
  ["removing old files", ({ files }) => files.removeExpired(1)],
  ["asking what a network has stored", ({ files }) => files.bytesFrom("home", ada)],
  [
    "asking what waits of a network's strangers",
    ({ inbox }) => {
      inbox.bytesFromStrangersAt("home", ada);
      inbox.noteNetwork("100000002", ada, "home");
    },
  ],
  ["keeping a crash report", ({ reports }) => reports.add("crash", null, {})],
  [
    "reading a message that has waited for its turn",
    ({ inbox, groupPosts }) => {
      const name = { created: "1", conversationId: "chat", sender: ada, kind: "message text" };
      const device = { account: ada, udid: "a" };
      inbox.bodyOf(device, name);
      groupPosts.bodyOf(device, "1700000000000", ada, "1");
    },
  ],
  ["letting go of files that were held", ({ fileClaims }) => fileClaims.releaseHeld()],
  [
    "sharing what waits for a phone with the device that it links",
    ({ devices }) => devices.shareBox({ account: ada, udid: "a" }, { account: ada, udid: "b" }),
  ],
  ["looking for links that broke off", ({ devices }) => devices.halfLinked(1)],
  ["reading a group's list", ({ groups }) => groups.membersOf("1700000000000")],
  ["looking for who had left a closed group", ({ groups }) => groups.forgetLeavers()],
  [
    "emptying a box",
    ({ accounts, devices }) => {
      // These preparing statements are recorded too, so they are held to the same rule as the ones
      // that empty the box.
      accounts.create(ada, "", {});
      devices.setRole({ account: ada, udid: "a" }, "primary");
      devices.emptyBox({ account: ada, udid: "a" });
      devices.emptyNext();
    },
  ],
  ["looking for an official post", ({ officialPosts }) => officialPosts.next()],
  ["sending one to everybody", ({ officialPosts }) => officialPosts.receiversAfter(ada, 9)],
  ["emptying a call log", ({ calls }) => calls.removeAll(ada)],
  ["forgetting missed calls", ({ calls }) => calls.removeMissed(ada)],
  ["asking whose picture a file is", ({ groups }) => groups.idsByPicture("a")],
  [
    "taking back a message in a group",
    ({ groupPosts }) => [
      ...groupPosts.withdraw("1", { types: ["text"], sender: ada, createds: ["1"] }),
    ],
  ],
  [
    "asking who is still to get a message of a group",
    ({ groupPosts }) =>
      groupPosts.awaited({
        ...{ id: 1, groupId: "1", sender: ada, created: "1", type: "image", file: "a" },
      }),
  ],
  [
    "making space for a member's messages",
    ({ groupPosts }) => [...groupPosts.withdraw("1", { types: ["text"], sender: ada, upTo: 1 })],
  ],
  [
    "giving a report to devices for which little waits",
    ({ inbox, groupPosts }) => {
      inbox.hasMoreThan(1000, { account: ada, udid: "a" });
      groupPosts.dropWhereMoreThan(1000, { groupId: "1", sender: ada, created: "1.5" });
    },
  ],
  [
    "choosing what a device is sent first",
    ({ inbox, groupPosts }) => {
      const device = { account: ada, udid: "a" };
      inbox.placesOf(device, [1, 9]);
      inbox.markSomeHandedOver(device, [
        { sender: ada, conversationId: "1", created: "1", kind: "message text" },
      ]);
      groupPosts.placesOf(device, 1, 9);
      groupPosts.waitingAmong(device, [1]);
    },
  ],
  [
    "asking whether a message was read elsewhere",
    ({ news }) => news.isRead({ account: ada, udid: "a" }, "1", ada, "1"),
  ],
  ["replacing a read mark in a group", ({ groupPosts }) => groupPosts.keepFurthestMark(ada, "1")],
  [
    "taking an invitation to a group back",
    ({ groupPosts }) => groupPosts.dropFor([ada], "1", { types: ["REQUEST_ADD_USER"] }),
  ],
  [
    "asking whether a message of a group is by others",
    ({ groupPosts }) => groupPosts.isByOthers("1", ada, ["1"]),
  ],
  [
    "finding a group's messages by their time alone",
    ({ groupPosts }) => [
      ...groupPosts.waitingAs({ account: ada, udid: "a" }, [{ messageId: "1" }]),
    ],
  ],
  [
    "repeating what was erased in a group",
    ({ groupPosts }) => [
      ...groupPosts.repeatErasures({ account: ada, udid: "a" }, "1", { since: 1, upTo: 2 }),
      ...groupPosts.erasuresSince("1", 1),
    ],
  ],
  [
    "noting an erasure in a group",
    ({ accounts, groups }) => {
      accounts.create(ada, "", {});
      groups.create({ id: "1", creator: ada, publicKey: "", sealedKey: "" }, { groupName: "All" });
      groups.noteEraser("1", ada, 1);
      groups.erasersIn("1", 0);
    },
  ],
  [
    "letting go of a chat's files",
    ({ fileClaims }) => [
      ...fileClaims.releaseChat("1", [ada]),
      ...fileClaims.releaseUpTo(ada, ["1"], 1),
    ],
  ],
  ["listing chats", ({ conversations }) => [...conversations.listOf(ada)]],
  ["reading what was taken back", ({ conversations }) => [...conversations.takenBackFor(ada)]],
  ["reading the latest calls", ({ calls }) => calls.latest(ada, 9, 0)],
  ["looking for a message of a group", ({ groupPosts }) => groupPosts.named("1", ada, "1")],
])("%s reads only the rows it needs", async (_name, operation) => {
  // An operation that yields no steps would pass unnoticed, hence the check for an empty list. As
  // for the pattern, `SCAN reports` fails and `SCAN json_each` passes. A search of `groupPosts` by
  // `(groupId=? AND sender=?)` fails although it uses an index, while `(groupId=? AND sender=? AND
  // created=?)` passes, because the bracket must close right after the sender to match.
  const steps = await planOf(operation);
  expect(steps).not.toEqual([]);
  expect(steps.filter(readsAll)).toEqual([]);
});

// SQLite stores a row's columns in order and moves what is too long to overflow pages, so a column
// behind a long value is reached only by following those pages. `lastView` therefore has to stay
// last. A column added by ALTER TABLE lands at the end, behind it, and makes this test fail.
test("a group's members are read without walking through the long views that some have", async () => {
  const { db } = await newStore();
  const column = z.object({ name: z.string() });
  const columns = db.all(column, "SELECT name FROM pragma_table_info('groupMembers')");
  expect(columns.at(-1)?.name, "a step that adds a column ends with VIEWS_LAST").toBe("lastView");
});
