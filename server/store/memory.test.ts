/*
 * Runs one remembered read against a database file while its table changes by plain statements, a
 * rollback and a second connection. The steps build on one another's rows, so their order matters.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { z } from "zod";
import { openDatabase } from "./database";

const NOTES = ["CREATE TABLE notes (id TEXT PRIMARY KEY, text TEXT)"];

test("a remembered read follows every way of writing, and forgets what was rolled back", async () => {
  const folder = await mkdtemp(join(tmpdir(), "yarvo-store-"));
  onTestFinished(() => rm(folder, { recursive: true }));
  const open = () => openDatabase(join(folder, "notes.db"), NOTES);
  const db = open();
  onTestFinished(db.close);
  const note = z.object({ text: z.string() });
  const find = db.remember(["notes"], (id: string) =>
    db.get(note, "SELECT * FROM notes WHERE id = ?", id),
  );

  expect(find("a")).toBeNull();
  db.run("INSERT OR IGNORE INTO notes VALUES ('a', 'first')");
  expect(find("a")).toEqual({ text: "first" });
  db.get(note, "UPDATE notes SET text = 'second' RETURNING text");
  expect(find("a")).toEqual({ text: "second" });
  // It begins with WITH, so `WRITE` finds no table and all remembered reads are forgotten.
  db.run("WITH new AS (SELECT 'third' AS text) UPDATE notes SET text = (SELECT text FROM new)");
  expect(find("a")).toEqual({ text: "third" });

  const undone = () => {
    db.run("DELETE FROM notes");
    // Remembers null inside the transaction, which must not outlive the rollback.
    if (!find("a")) throw new Error("undone");
  };
  expect(() => db.transaction(undone)).toThrow("undone");
  expect(find("a")).toEqual({ text: "third" });

  const operator = open();
  operator.run("DELETE FROM notes");
  operator.close();
  // Outside writes are looked for once a second at most, so early polls may still find the row.
  await expect.poll(() => find("a")).toBeNull();
});
