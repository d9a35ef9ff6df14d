/*
 * Exercises the database of a memory device through its public calls: single statements,
 * transactions, and whole files that are copied, restored, removed or opened ahead. Most tests
 * begin with `openNotes`, whose table has a unique column, so that inserting the same body twice
 * is an easy way to fail. A restart of the phone shows what has really reached its files, and a
 * disk that is set to full shows what a failed write leaves behind.
 */
import { describe, expect, test } from "vitest";
import { SqlErrorCode } from "../errors";
import { createMemoryDevice } from "../memory";
import type { DatabaseConnection, SqlParam } from "../types";

const KEY = "ab".repeat(32);

async function openNotes() {
  const phone = createMemoryDevice();
  const db = await phone.database.open("notes.sqlite", KEY);
  // An INTEGER PRIMARY KEY is filled in by SQLite in rising order here, so `bodies` lists the
  // notes as they were inserted.
  await db.execute({ sql: "CREATE TABLE notes (id INTEGER PRIMARY KEY, body TEXT UNIQUE)" });
  return { phone, db };
}

const insert = (body: SqlParam) => ({ sql: "INSERT INTO notes (body) VALUES (?)", params: [body] });

async function bodies(db: DatabaseConnection) {
  const { rows } = await db.execute({ sql: "SELECT body FROM notes ORDER BY id" });
  return rows.map((row) => row.body);
}

describe("statements", () => {
  test("values come back as they went in", async () => {
    const { db } = await openNotes();
    // Each row stands for a way to lose something. Large whole numbers must stay integers and not
    // turn into reals, a leading byte order mark must not be dropped, and a zero character must
    // not end the text. The last text has 101 characters but 102 bytes in UTF-8, so a length
    // counted in characters would cut it.
    const cases: [SqlParam, unknown, string][] = [
      [1_700_000_000_000, 1_700_000_000_000, "integer"],
      [-Number.MAX_SAFE_INTEGER, -Number.MAX_SAFE_INTEGER, "integer"],
      [-1, -1, "integer"],
      [1.5, 1.5, "real"],
      [true, 1, "integer"],
      [undefined, null, "null"],
      ["", "", "text"],
      ["\uFEFFa\0b 👩‍👧", "\uFEFFa\0b 👩‍👧", "text"],
      [`${"a".repeat(100)}é`, `${"a".repeat(100)}é`, "text"],
      [Uint8Array.of(0, 255), Uint8Array.of(0, 255), "blob"],
    ];
    for (const [param, value, type] of cases) {
      const sql = "SELECT ?1 AS value, typeof(?1) AS type";
      expect((await db.execute({ sql, params: [param] })).rows).toEqual([{ value, type }]);
    }
  });

  test("each value stands under its column, also where a name is a number or comes twice", async () => {
    const { db } = await openNotes();
    // The names come from the first SELECT, and the later x wins, hence "c" and "f". The name 1
    // moves ahead of x in a JavaScript object, so filling rows by counting would mix the values
    // up.
    const sql = "SELECT 'a' AS x, 'b' AS \"1\", 'c' AS x UNION SELECT 'd', NULL, 'f'";
    const rows = [
      { x: "c", 1: "b" },
      { x: "f", 1: null },
    ];
    expect((await db.execute({ sql })).rows).toEqual(rows);
  });

  test("only a statement that changed rows reports any", async () => {
    const { db } = await openNotes();
    // 5,000,000,000 doesn't fit into 32 bits, so the id must come back whole. The SELECT after it
    // must report 0 although SQLite's own counters still tell of this insert.
    const sql = "INSERT INTO notes VALUES (5000000000, 'a')";
    expect(await db.execute({ sql })).toMatchObject({ rowsAffected: 1, insertId: 5_000_000_000 });
    expect(await db.execute({ sql: "SELECT 1" })).toMatchObject({ rowsAffected: 0, insertId: 0 });
  });

  test("a kept statement sees a new column, and one pushed out still runs", async () => {
    const { db } = await openNotes();
    const all = { sql: "SELECT * FROM notes" };
    await db.execute(insert("a"));
    await db.execute(all);
    // The kept statement was compiled for two columns, and its next run must show three.
    await db.execute({ sql: "ALTER TABLE notes ADD COLUMN seen DEFAULT 0" });
    expect((await db.execute(all)).rows).toEqual([{ id: 1, body: "a", seen: 0 }]);
    // More different texts than are kept, so the first SELECT is dropped and must be compiled
    // again.
    for (let n = 0; n < 300; n++) await db.execute({ sql: `SELECT ${n}` });
    expect((await db.execute(all)).rows).toHaveLength(1);
  });

  // The patterns are anchored at both ends where SQLite itself would quote the text near the
  // mistake. A message with "secret" in it would fail, so what a statement holds can't get out
  // through its error.
  test.each([
    [{ sql: "SELECT pin FROM notes" }, SqlErrorCode.statement, /^no such column: pin$/],
    [{ sql: "SELECT 1 x secret" }, SqlErrorCode.statement, /^syntax error$/],
    [{ sql: "SELECT 'secret" }, SqlErrorCode.statement, /^unrecognized token$/],
    [{ sql: "SELECT 1; DELETE FROM notes" }, SqlErrorCode.statement, /one statement/],
    [{ sql: "DELETE FROM notes", readOnly: true }, SqlErrorCode.statement, /writes/],
    [{ sql: "UPDATE notes SET body = ?" }, SqlErrorCode.statement, /takes 1 values/],
    [insert("secret"), SqlErrorCode.constraint, /^UNIQUE constraint failed: notes.body$/],
  ])("refuses %o", async (statement, code, message) => {
    const { db } = await openNotes();
    await db.execute(insert("secret"));
    await expect(db.execute(statement)).rejects.toMatchObject({
      code,
      message: expect.stringMatching(message),
    });
    // Still the one row: neither the DELETE behind the semicolon nor the one given as reading has
    // run.
    expect(await bodies(db)).toEqual(["secret"]);
  });

  test("a transaction that fails leaves nothing, on a full disk too", async () => {
    const { phone, db } = await openNotes();
    // The first insert succeeds and the second breaks the unique column, so "a" must be undone as
    // well. A transaction left open here would make the next BEGIN fail.
    await expect(db.transaction([insert("a"), insert("a")])).rejects.toThrow("UNIQUE");
    phone.setDiskFull(true);
    await expect(db.transaction([insert("b")])).rejects.toMatchObject({ code: SqlErrorCode.quota });
    phone.setDiskFull(false);
    await db.transaction([insert("c"), insert("d")]);
    // The restart reads from the files, and finds only the transaction that was committed.
    expect(await bodies(await phone.restart().database.open("notes.sqlite", KEY))).toEqual([
      "c",
      "d",
    ]);
  });
});

describe("files", () => {
  test("a copy replaces the last one only when it is whole, and restores under the key", async () => {
    const { phone, db } = await openNotes();
    for (const body of ["first", "second", "third"]) {
      await db.execute(insert(body));
      await db.copyTo("copy.sqlite");
    }
    // This note is in the database but not in a copy, since the next copy fails. It must be
    // missing after the restore, while the third copy is still whole.
    await db.execute(insert("too late"));
    phone.setDiskFull(true);
    await expect(db.copyTo("copy.sqlite")).rejects.toMatchObject({ code: SqlErrorCode.quota });
    phone.setDiskFull(false);
    // Looks through the raw bytes of each file, the copy included: a note must not be readable
    // there without the key.
    for (const bytes of phone.databaseBytes().values()) {
      expect(Buffer.from(bytes).includes("second")).toBe(false);
    }

    const next = phone.restart();
    await next.database.copy("copy.sqlite", "notes.sqlite");
    const restored = await next.database.open("notes.sqlite", KEY);
    expect(await bodies(restored)).toEqual(["first", "second", "third"]);

    await restored.close();
    await next.database.remove("notes.sqlite");
    await next.database.remove("copy.sqlite");
    expect(await next.database.size("notes.sqlite")).toBeUndefined();
    // Removing a database must also take along whatever files it kept beside it.
    expect(next.databaseBytes().size).toBe(0);
  });

  test("a wrong key does no harm to commits that are still in the log", async () => {
    const { phone, db } = await openNotes();
    await db.execute(insert("a"));
    const { database } = phone.restart();
    // This key is as long as the right one, so it is refused for not fitting the file. The first
    // connection was never closed, and the note must still be found with the right key afterwards.
    await expect(database.open("notes.sqlite", "cd".repeat(32))).rejects.toMatchObject({
      reason: "unreadable",
    });
    expect(await bodies(await database.open("notes.sqlite", KEY))).toEqual(["a"]);
  });

  test("a file that is opened ahead is opened by its key, and stands in nobody's way", async () => {
    const { phone, db } = await openNotes();
    const { database } = phone;
    database.openAhead("lost.sqlite", KEY);
    // Opening ahead must not create a file that wasn't there.
    expect(await database.size("lost.sqlite")).toBeUndefined();
    await db.execute(insert("a"));
    await db.close();

    database.openAhead("notes.sqlite", KEY);
    const opened = await database.open("notes.sqlite", KEY);
    expect(await bodies(opened)).toEqual(["a"]);
    await opened.close();

    // Opening ahead isn't awaited, so each call that follows meets a file that may already be
    // held. A wrong key must still be refused, and copying and removing must still go through.
    database.openAhead("notes.sqlite", KEY);
    await expect(database.open("notes.sqlite", "cd".repeat(32))).rejects.toThrow();
    database.openAhead("notes.sqlite", KEY);
    await database.copy("notes.sqlite", "copy.sqlite");
    database.openAhead("notes.sqlite", KEY);
    await database.remove("notes.sqlite");
    expect(await database.size("notes.sqlite")).toBeUndefined();
    expect(await bodies(await database.open("copy.sqlite", KEY))).toEqual(["a"]);
  });

  test("an open database is not opened again, overwritten or removed", async () => {
    const { phone, db } = await openNotes();
    // Copying through the open connection itself is allowed; the three calls below go by the
    // file's name and are refused while it is open.
    await db.copyTo("copy.sqlite");
    await expect(phone.database.open("notes.sqlite", KEY)).rejects.toThrow("is open");
    await expect(phone.database.copy("copy.sqlite", "notes.sqlite")).rejects.toThrow("is open");
    await expect(phone.database.remove("notes.sqlite")).rejects.toThrow("is open");
  });
});
