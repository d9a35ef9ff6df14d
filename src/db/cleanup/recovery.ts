/** Brings messages back from a leftover copy of their table. */
import { EMsgSendTypes } from "@/wire/enums";
import { readCount, readRow, readRows, write } from "../engine/execute";
import { dbPorts } from "../ports";
import { quoted } from "./identifier";

interface ColumnInfo {
  name: string;
  dflt_value: string | null;
}

function report(progress: string): void {
  dbPorts.emitSocketEvent("addLogs", `[RECOVERY] ${progress}`);
}

function columnsOf(table: string): Promise<ColumnInfo[]> {
  return readRows("SELECT name, dflt_value FROM pragma_table_info(?)", [table]);
}

/** The copy may be older than some columns; those, and its gaps, take the column's default. */
async function copyStatement(): Promise<string> {
  const live = await columnsOf("messages");
  const saved = new Set((await columnsOf("messagesbackup")).map(({ name }) => name));
  const values = live.map(({ name, dflt_value }) => {
    const fallback = dflt_value ?? "NULL";
    return saved.has(name) ? `coalesce(${quoted(name)}, ${fallback})` : fallback;
  });
  return `INSERT OR IGNORE INTO messages (${live.map(({ name }) => quoted(name)).join(", ")})
    SELECT ${values.join(", ")} FROM messagesbackup WHERE messageType = ?`;
}

/**
 * Copies messages back from a leftover table `messagesbackup` that holds more than `messages` does.
 * Disappearing messages stay gone. Null when there is no such table.
 */
export async function recoverWithCoalesce(): Promise<{ inserted: number } | null> {
  const table = await readRow(
    "SELECT name FROM sqlite_master WHERE type = 'table' AND name = 'messagesbackup'",
  );
  report(`Checking for messagesbackup table: ${table ? 1 : 0}, ${JSON.stringify(table)}`);
  if (!table) return null;

  const live = await readCount("SELECT count(*) FROM messages");
  const backup = await readCount("SELECT count(*) FROM messagesbackup");
  report(`Pre-flight counts → messages=${live}, messagesbackup=${backup}`);
  if (backup <= live) {
    report(`Backup is not larger than live (${backup} <= ${live}) — skipping restore`);
    return { inserted: 0 };
  }

  const copy = await copyStatement();
  report("running bulk INSERT with COALESCE...");
  const { rowsAffected: inserted } = await write(copy, [EMsgSendTypes.normal]);
  report(`Done. inserted=${inserted}, messages=${live + inserted}, backup=${backup}`);
  return { inserted };
}

export async function recoverMessagesIfNeeded(): Promise<void> {
  await recoverWithCoalesce();
}
