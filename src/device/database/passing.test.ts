/*
 * Runs databases through an in-memory device to check how they leave one phone and arrive on
 * another. Rows go from an open database into an attached one with its own key, then through a
 * plain file to a second device. The other tests cover a restart halfway and refused keys.
 */
import { expect, test } from "vitest";
import { createMemoryDevice, type MemoryDevice } from "../memory";
import type { DatabaseConnection } from "../types";

/**
 * Two digits repeated 32 times make the 64 hex digits that requireRawKey demands.
 */
const OWN_KEY = "ab".repeat(32);
const OTHER_KEY = "cd".repeat(32);
const PATH = "/documents/snapshot.sqlite";

async function openNotes(phone: MemoryDevice): Promise<DatabaseConnection> {
  const db = await phone.database.open("notes.sqlite", OWN_KEY);
  await db.execute({ sql: "CREATE TABLE notes (id INTEGER PRIMARY KEY, body TEXT)" });
  return db;
}

/**
 * Detaching has to precede the export, because the host refuses to export a database that is still
 * attached. The early remove checks the same refusal.
 */
async function copyOut(phone: MemoryDevice, db: DatabaseConnection): Promise<void> {
  await db.attach("leaving.sqlite", "bk", OTHER_KEY);
  await db.execute({ sql: "CREATE TABLE bk.notes (id INTEGER PRIMARY KEY, body TEXT)" });
  await db.execute({ sql: "INSERT INTO bk.notes SELECT * FROM main.notes" });
  await expect(phone.database.remove("leaving.sqlite")).rejects.toThrow("is open");
  await db.detach("bk");
  await phone.database.exportTo("leaving.sqlite", PATH);
  await phone.database.remove("leaving.sqlite");
}

test("rows leave for another phone in a file under a key of its own", async () => {
  const phone = createMemoryDevice();
  const db = await openNotes(phone);
  // More than one piece.
  const body = `first words ${"x".repeat(3_000_000)}`;
  // The body alone is 3,000,012 bytes, so a second piece has to start at 2,097,152.
  await db.execute({ sql: "INSERT INTO notes (body) VALUES (?)", params: [body] });
  await copyOut(phone, db);

  const file = await phone.files.read(PATH);
  expect(Buffer.from(await file.arrayBuffer()).includes("first words")).toBe(false);

  const next = createMemoryDevice();
  await next.files.write(PATH, file);
  await next.database.importFrom(PATH, "arriving.sqlite");
  const own = await openNotes(next);
  // A refused attach must leave the schema name free, since rb is used again right after it.
  await expect(own.attach("arriving.sqlite", "rb", OWN_KEY)).rejects.toThrow("not a database");
  await own.attach("arriving.sqlite", "rb", OTHER_KEY);
  await own.execute({ sql: "INSERT INTO main.notes SELECT * FROM rb.notes" });
  await own.detach("rb");
  expect((await own.execute({ sql: "SELECT body FROM notes" })).rows).toEqual([{ body }]);
});

test("what a kill left of a database on its way is gone at the next start", async () => {
  const phone = createMemoryDevice();
  const db = await openNotes(phone);
  await db.attach("leaving.sqlite", "bk", OTHER_KEY);
  await db.execute({ sql: "CREATE TABLE bk.notes (body TEXT)" });
  const next = phone.restart();
  expect(await next.database.size("leaving.sqlite")).toBeUndefined();
  // The size above looks only at the place in use. The idle place, a log and the marker carry the
  // name too and would show up here.
  expect([...next.databaseBytes().keys()].filter((name) => name.includes("leaving"))).toEqual([]);
});

test.each(["", "undefined", "'; --"])("no database is attached under the key %j", async (key) => {
  const db = await openNotes(createMemoryDevice());
  await expect(db.attach("leaving.sqlite", "bk", key)).rejects.toMatchObject({
    reason: "malformed-key",
  });
});
