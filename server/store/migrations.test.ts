/*
 * Tries the migrations on data that is already there. Apart from the trial of single columns, a
 * database is built with only the first part of `MIGRATIONS`, filled with rows in the shape of
 * that time and closed, before the same folder is used again. What comes out is then compared with
 * totals and flags that follow from those rows.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { driftedTotals } from "@testing/network/totals";
import { expect, onTestFinished, test } from "vitest";
import { openStore } from ".";
import { openDatabase } from "./database";
import { MIGRATIONS } from "./migrations";

/**
 * Each match ends before the semicolon or with the migration, so it holds one whole column
 * definition.
 */
const ADDED_COLUMNS = MIGRATIONS.flatMap((migration) => migration.match(/ADD COLUMN [^;]+/g) ?? []);

// SQLite refuses a NOT NULL column without a default once the table has rows, which an empty table
// might not show. So the first migration here puts a row in.
test.each(ADDED_COLUMNS)("a table that has rows can be given its new column: %s", (column) => {
  const filled = "CREATE TABLE notes (text TEXT); INSERT INTO notes VALUES ('here')";
  openDatabase(":memory:", [filled, `ALTER TABLE notes ${column}`]).close();
});

const FIRST_RELEASE = MIGRATIONS.slice(0, 4);

test("what the first release kept is there, and counts towards the quotas until its device goes", async () => {
  const folder = await mkdtemp(join(tmpdir(), "yarvo-store-"));
  onTestFinished(() => rm(folder, { recursive: true }));
  const old = openDatabase(join(folder, "yarvo.db"), FIRST_RELEASE);
  // Accounts come first, as the later rows refer to them.
  for (const sql of [
    `INSERT INTO accounts (number, publicKey, keyChangedAt, profile) VALUES ('ada', '', 0, '{"thumbBase64":"her face","userName":"Ada"}'), ('bob', '', 0, '{"changedPinDT":"2020-01-02T03:04:05.678Z"}')`,
    "INSERT INTO devices (account, udid, role) VALUES ('ada', 'phone', 'primary'), ('bob', 'phone', 'primary')",
    `INSERT INTO devices (account, udid, role, lastSeen) VALUES
     ('bob', 'a phone that was lost as it was on', 'linked', ${Date.parse("2020-01-03")})`,
    "INSERT INTO contacts (owner, other, name) VALUES ('ada', 'bob', 'a friend once')",
    `INSERT INTO links (key, owner, kind, expiresAt) VALUES
     ('her code', 'ada', 'qr', NULL), ('for him', 'ada', 'share', ${Date.now()})`,
    "INSERT INTO conversations (chatId, creator, createdAt, updatedAt) VALUES ('chat', 'ada', 0, 0)",
    `INSERT INTO members (chatId, account, firstMessages) VALUES ('chat', 'ada', '["1"]'), ('chat', 'bob', '[]')`,
    `INSERT INTO inbox VALUES (1, 'bob', 'phone', '1', 'chat', 'ada', 'message text', '"olá"', 0)`,
  ]) {
    old.run(sql);
  }
  old.close();

  const { accounts, contacts, links, inbox, devices, conversations, close } = openStore(folder);
  onTestFinished(close);
  expect(accounts.thumbOf("ada")).toBe("her face");
  expect(accounts.get("ada").profile.userName).toBe("Ada");
  expect(inbox.waitingFor({ account: "bob", udid: "phone" })).toMatchObject([{ body: "olá" }]);
  expect(devices.all("ada")).toMatchObject([{ owesNewPin: false }]);
  // Neither phone was seen before the change of PIN: one has no `lastSeen`, the other's is a day
  // later. So `OWES_NEW_PIN` passes over both, and `NEW_PIN_ONCE_MORE` marks them.
  expect(devices.all("bob")).toMatchObject([{ owesNewPin: true }, { owesNewPin: true }]);
  const { removedAt } = contacts.between("ada", "bob");
  // The removal counts as made at 1, between the code's `createdAt` of 0 and the share link's,
  // which is its expiry less seven days.
  expect(removedAt).toBeGreaterThan(links.find("her code")?.createdAt ?? 0);
  expect(removedAt).toBeLessThan(links.find("for him")?.createdAt ?? 0);
  const members = conversations.find("ada", "chat")?.members;
  expect(members).toMatchObject([{ hasWritten: true }, { hasWritten: false }]);
  // The body is counted as JSON in UTF-8: two quotes, two plain letters and two bytes for the
  // accented one.
  expect(inbox.bytesFrom("ada")).toBe(6);
  const item = { created: "1", conversationId: "chat", sender: "ada", kind: "message text" };
  inbox.put({ account: "bob", udid: "phone" }, { ...item, body: "a longer one" });
  // The same key replaces the first message: 12 letters and spaces with 2 quotes make 14, where a
  // second row would have made 20.
  expect(inbox.bytesFrom("ada")).toBe(14);
  devices.remove({ account: "bob", udid: "phone" });
  expect(inbox.bytesFrom("ada")).toBe(0);
});

test("what was written before entries were counted can still be taken back", async () => {
  const folder = await mkdtemp(join(tmpdir(), "yarvo-store-"));
  onTestFinished(() => rm(folder, { recursive: true }));
  const before = MIGRATIONS.findIndex((migration) => migration.includes("ADD COLUMN entries"));
  const old = openDatabase(join(folder, "yarvo.db"), MIGRATIONS.slice(0, before));
  old.run(
    "INSERT INTO accounts (number, publicKey, keyChangedAt, profile) VALUES ('ada', '', 0, '{}'), ('bob', '', 0, '{}')",
  );
  old.run("INSERT INTO conversations (chatId, creator, createdAt) VALUES ('chat', 'ada', 0)");
  // A `lastWritten` above 0 makes the migration set `entries` to 1000, more than the 901 messages
  // taken back in the end.
  old.run("INSERT INTO chatTimes (chatId, updatedAt, lastWritten) VALUES ('chat', 9, 9)");
  old.run("INSERT INTO takenBack VALUES ('bob', 'chat', '1900', 'ada', 9)");
  old.close();

  const { conversations, close } = openStore(folder);
  onTestFinished(close);
  expect([...conversations.takenBackFor("bob")]).toMatchObject([{ ids: ["1900"] }]);
  const ids = Array.from({ length: 900 }, (_, index) => String(1000 + index));
  conversations.noteTakenBack("chat", "bob", { by: "ada", ids });
  // The new ids run from 1000 to 1899, so the one noted earlier comes last.
  expect([...conversations.takenBackFor("bob")]).toMatchObject([{ ids: [...ids, "1900"] }]);
});

test("files that an earlier release has stored count for as much as new ones", async () => {
  const folder = await mkdtemp(join(tmpdir(), "yarvo-store-"));
  onTestFinished(() => rm(folder, { recursive: true }));
  const before = MIGRATIONS.findIndex((migration) => migration.includes("16384"));
  const old = openDatabase(join(folder, "yarvo.db"), MIGRATIONS.slice(0, before));
  old.run(
    "INSERT INTO accounts (number, publicKey, keyChangedAt, profile) VALUES ('ada', '', 0, '{}')",
  );
  // With at least 8192 each, these count as 8192 + 9000 + 20000 = 37192. The larger least adds
  // 8192 and 7384 for the first two and nothing for the third, which gives 52768.
  old.run(
    "INSERT INTO backupObjects (account, key, id, size) VALUES ('ada', 'a', 'a', 1), ('ada', 'b', 'b', 9000), ('ada', 'c', 'c', 20000)",
  );
  old.close();
  expect(driftedTotals(folder)).toEqual([]);
});
