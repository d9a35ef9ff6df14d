/*
 * Times the statement with which a restore merges messages, next to variants of it that lack one
 * part or another. It builds a snapshot of 100,000 messages, restores it once to catch the real
 * statement, then runs each variant five times on emptied tables. It asserts nothing and prints
 * the statement and the best times in milliseconds.
 */
import { ME, phone, withFreshDatabase } from "@testing/database";
import { beforeEach, test } from "vitest";
import { backupSecrets } from "@/core/prefs/backupPrefs";
import { dbService } from "@/db";
import { getDB } from "@/db/engine/connection";
import { getBackupDir } from "../names";
import { buildBackupDatabase } from "../snapshot/build";
import { BACKUP_SNAPSHOT_TABLES } from "../snapshot/tables";
import { applyRestoreFromFile } from "./merge";
import { setRestoreSource } from "./state";

withFreshDatabase();
beforeEach(async () => {
  await backupSecrets.secretKey.of(ME).save("5e".repeat(32));
  await setRestoreSource(ME, "vemmo", "/documents/handedOver");
});
const TEXT = "Are we still on for tomorrow? I can be there a little after seven, unless the train is late again. Bring the keys to the studio, and the drawings if they are dry.";

test("scratch", { timeout: 300000 }, async () => {
  const db = await getDB();
  // The first 69,999 messages share one chat; the rest change chat every 60 rows, so row 70000
  // goes to 70000 / 60 % 500 = 166. Texts have 8 to 157 characters, and two messages in five are
  // the account's own.
  await db.execute({
    sql: `WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 100000)
      INSERT INTO messages (isMessageFor, conversationId, created, time, type, messageType, content, user, isMine, isMsgSent, lastDelivered, renderTime, isMessageDelivered)
      SELECT ?, 'chat_room_' || iif(i < 70000, 0, i / 60 % 500) || '_' || ?, 1700000000000 + i*1000, 1700000000000 + i*1000, 'text', 'normal', substr(?, 1, 8 + i * i % 150), iif(i%5<2, ?, 'x'), i%5<2, i%5<2, iif(i%5<2, 5, NULL), 1, 1 FROM n`,
    params: [ME, ME, TEXT, ME],
  });
  const snapshot = await buildBackupDatabase(ME);
  const bytes = await phone.files.read(snapshot?.path ?? "");
  const path = `${getBackupDir()}/atlas_restore_${ME}_1.sqlite`;
  let statement = { sql: "", params: [] as unknown[] };
  const original = db.transaction;
  // Every batch still runs; the one statement that reads rb.messages is only noted on its way.
  db.transaction = async (statements) => {
    const found = statements.find(({ sql }) => sql.includes("rb.messages"));
    if (found) statement = found as never;
    return original(statements);
  };
  await phone.files.write(path, bytes);
  await applyRestoreFromFile(path, ME);
  // Put back before the timing, whose own batches would otherwise be caught too.
  db.transaction = original;
  console.log(statement.sql.replace(/\s+/g, " "));
  // Cuts up to the nearest "AND NOT 0". If the merge's wording changes, nothing matches and this
  // variant silently equals "as is".
  const noErased = statement.sql.replace(/AND NOT \(EXISTS[\s\S]*?AND NOT 0/, "AND NOT 0");
  const columns = /INSERT INTO main.messages \(([^)]*)\)/.exec(statement.sql)?.[1] ?? "";
  const plain = `INSERT INTO main.messages (${columns}) SELECT ${columns} FROM rb.messages`;
  const { rows } = await db.execute<{ name: string; sql: string }>({ sql: "SELECT name, sql FROM sqlite_temp_master WHERE type = 'trigger' AND tbl_name = 'messages'" });
  // The flag says whether the temporary triggers on messages stay in place during the run.
  const variants: Record<string, [string, boolean]> = {
    "as is": [statement.sql, true],
    "no erased": [noErased, true],
    "no erased, no log": [noErased, false],
    "no log": [statement.sql, false],
    "no conflict": [noErased.replace(/ON CONFLICT DO NOTHING/, ""), false],
    plain: [plain, false],
    "all": ["INSERT INTO main.messages SELECT * FROM rb.messages", false],
  };
  const best: Record<string, number> = {};
  for (let round = 0; round < 5; round++)
    for (const [name, [sql, log]] of Object.entries(variants)) {
      // Rows left from the last run would conflict, and skipping them would be timed instead of
      // inserting.
      for (const { table } of BACKUP_SNAPSHOT_TABLES) await db.execute({ sql: `DELETE FROM ${table}` });
      await phone.files.write(path, bytes);
      await phone.database.remove("arriving.sqlite");
      await phone.database.importFrom(path, "arriving.sqlite");
      await db.attach("arriving.sqlite", "rb", "5e".repeat(32));
      const drop = log ? [] : rows.map((r) => ({ sql: `DROP TRIGGER ${r.name}` }));
      // SQLite stores a temporary trigger's text without TEMP, so it is added again.
      const make = log ? [] : rows.map((r) => ({ sql: r.sql.replace("CREATE TRIGGER", "CREATE TEMP TRIGGER") }));
      // Import and attach are left out of the time, but dropping and remaking the triggers is in
      // it.
      const at = performance.now();
      await db.transaction([...drop, { sql, params: sql.includes("?") ? [ME] : [] }, ...make]);
      best[name] = Math.min(best[name] ?? 1e9, Math.round(performance.now() - at));
      await db.detach("rb");
    }
  console.log(JSON.stringify(best));
  dbService.clearVariables();
});
