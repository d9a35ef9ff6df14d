/*
 * Finds out what closing an account, ending a friendship and closing a group leave in the rows
 * concerned. Each test fills a database in memory with one marker, runs the real code and lists
 * the columns that still hold the marker.
 */
import { expect, test } from "vitest";
import { z } from "zod";
import { closeAccount } from "./closing";
import { contactStore } from "./contacts";
import { type Database, openDatabase } from "./database";
import { groupStore } from "./groups";
import { MIGRATIONS } from "./migrations";

const column = z.object({ name: z.string() });
/** Some columns take only JSON. */
const HIS = '"his"';

/**
 * Column names come from the schema, so a column added later gets the marker too. `given`
 * overrides it where the code needs a real value.
 */
function fill(db: Database, table: string, given = {}): void {
  const columns = db.all(column, "SELECT name FROM pragma_table_info(?)", table);
  db.put(table, { ...Object.fromEntries(columns.map(({ name }) => [name, HIS])), ...given });
}

/**
 * Looks at one row only; without any, the list is empty.
 */
function leftIn(db: Database, table: string, type = "%"): string[] {
  const sql = "SELECT name FROM pragma_table_info(?) WHERE type LIKE ?";
  const row = db.get(z.record(z.string(), z.unknown()), `SELECT * FROM ${table}`) ?? {};
  return db.all(column, sql, table, type).flatMap(({ name }) => (row[name] === HIS ? name : []));
}

test("of a closed account's row, only the number and the date of its key stay", () => {
  const db = openDatabase(":memory:", MIGRATIONS);
  fill(db, "accounts");
  // The marker also fills `number`, so it names the account to close.
  closeAccount(db, HIS);
  expect(leftIn(db, "accounts")).toEqual(["number", "keyChangedAt"]);
  db.close();
});

test("rows that outlast a friendship or a group keep nothing that somebody wrote there", () => {
  const db = openDatabase(":memory:", MIGRATIONS);
  fill(db, "accounts");
  fill(db, "contacts", { isFriend: 1, friendSince: 0 });
  fill(db, "chatGroups");
  fill(db, "groupMembers", { standing: "joined", request: "none" });
  contactStore(db).unfriend(HIS, HIS);
  groupStore(db).close(HIS);
  // Only text columns count here; others may keep the marker.
  expect(leftIn(db, "contacts", "TEXT")).toEqual(["owner", "other"]);
  expect(leftIn(db, "chatGroups", "TEXT")).toEqual(["id", "creator", "publicKey"]);
  expect(leftIn(db, "groupMembers", "TEXT")).toEqual(["groupId", "account"]);
  db.close();
});
