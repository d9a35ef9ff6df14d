import { expect, test } from "vitest";
import { z } from "zod";
import { closeAccount } from "./closing";
import { openDatabase } from "./database";
import { MIGRATIONS } from "./migrations";

test("of a closed account's row, only the number and the date of its key stay", () => {
  const db = openDatabase(":memory:", MIGRATIONS);
  const column = z.object({ name: z.string() });
  const columns = db.all(column, "SELECT name FROM pragma_table_info('accounts')");
  db.put("accounts", Object.fromEntries(columns.map(({ name }) => [name, "his"])));
  closeAccount(db, "his");
  const row = db.get(z.record(z.string(), z.unknown()), "SELECT * FROM accounts") ?? {};
  const kept = Object.keys(row).filter((name) => row[name] === "his");
  expect(kept).toEqual(["number", "keyChangedAt"]);
  db.close();
});
