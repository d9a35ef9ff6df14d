/*
 * Runs openDatabase on real files in temporary folders, through three disturbances: a checkpoint
 * that fails on closing, a second connection that writes during a transaction, and a migration
 * that breaks off halfway. The outcome is read back from the file, by opening it again or by
 * counting rows.
 */
import { mkdtemp, readdir, rm, stat } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import Engine from "libsql";
import { expect, onTestFinished, test, vi } from "vitest";
import { z } from "zod";
import { openDatabase } from "./database";

test("closes on a full disk too, and loses nothing", async () => {
  const folder = await mkdtemp(join(tmpdir(), "yarvo-store-"));
  onTestFinished(() => rm(folder, { recursive: true }));
  const open = () => openDatabase(join(folder, "notes.db"), ["CREATE TABLE notes (text TEXT)"]);
  const db = open();
  db.run("INSERT INTO notes VALUES ('ours')");
  vi.spyOn(Engine.prototype, "exec").mockImplementationOnce(() => {
    throw new Error("database or disk is full");
  });
  db.close();
  const reopened = open();
  onTestFinished(reopened.close);
  expect(reopened.has("SELECT 1 FROM notes")).toBe(true);
});

test("another process writing in the middle of a transaction neither breaks it nor the next", async () => {
  const folder = await mkdtemp(join(tmpdir(), "yarvo-store-"));
  onTestFinished(() => rm(folder, { recursive: true }));
  const file = join(folder, "notes.db");
  const db = openDatabase(file, ["CREATE TABLE notes (text TEXT)"]);
  onTestFinished(db.close);
  const operator = new Engine(file);
  onTestFinished(() => void operator.close());
  const count = () =>
    db.get(z.object({ n: z.number() }), "SELECT count(*) AS n FROM notes")?.n ?? 0;

  const addAfterReading = () =>
    db.transaction(() => {
      const before = count();
      // BEGIN IMMEDIATE already holds the write lock. After a plain BEGIN this insert would
      // succeed, and ours would be refused.
      expect(() => operator.exec("INSERT INTO notes VALUES ('theirs')")).toThrow(/locked/);
      db.run("INSERT INTO notes VALUES ('ours')");
      return before;
    });
  expect([addAfterReading(), addAfterReading(), count()]).toEqual([0, 1, 2]);
});

/** More than the engine keeps in memory until the end. */
const MUCH = "INSERT INTO notes (text) VALUES (zeroblob(30000000))";

test("an update that fails halfway leaves the database to the version before, and the disk as it was", async () => {
  const folder = await mkdtemp(join(tmpdir(), "yarvo-store-"));
  onTestFinished(() => rm(folder, { recursive: true }));
  const before = ["CREATE TABLE notes (text TEXT)"];
  const open = (migrations: string[]) => openDatabase(join(folder, "notes.db"), migrations);
  open(before).close();
  // The file is at version 1, so the last two steps run, and the syntax error comes only after 30
  // MB were written.
  const update = [...before, "ALTER TABLE notes ADD COLUMN at", `${MUCH}; nonsense`];
  expect(() => open(update)).toThrow(/syntax/);
  const files = await readdir(folder);
  const sizes = await Promise.all(files.map(async (name) => (await stat(join(folder, name))).size));
  expect(Math.max(...sizes)).toBeLessThan(100_000);
  // Had user_version moved on to 3, one migration would be too few and this would throw.
  open(before).close();
});
