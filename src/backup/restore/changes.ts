/** The journal's statements, on their way back into a database. */
import { WRITTEN_AT } from "@/db/messages/delete/markers";
import type { DatabaseConnection, SqlStatement } from "@/device";
import { isDiskFull } from "@/device/errors";
import type { BackupJournalLine } from "../journal/file";

export interface ReplayCounts {
  applied: number;
  /** Statements that change something else than a message. */
  notInSnapshot: number;
  failed: number;
}

const CHANGES_MESSAGES =
  /^\s*(?:UPDATE\s+messages\s+(?:INDEXED\s+BY\s+\w+\s+)?SET|DELETE\s+FROM\s+messages\s+WHERE)\s/i;
const PARTS = /'(?:[^']|'')*'|"[^"]*"|[()]|\b(?:WHERE|RETURNING)\b/gi;

/** What stands before the statement's own condition, and the condition itself. */
function splitAtCondition(sql: string): { head: string; condition: string } | undefined {
  let depth = 0;
  let from = 0;
  let to = sql.length;
  for (const { 0: part, index } of sql.matchAll(PARTS)) {
    if (part === "(") depth += 1;
    else if (part === ")") depth -= 1;
    else if (depth === 0 && /^where$/i.test(part)) from ||= index + part.length;
    else if (depth === 0 && /^returning$/i.test(part)) to = Math.min(to, index);
    if (depth < 0) return undefined;
  }
  if (depth !== 0 || from === 0) return undefined;
  return { head: sql.slice(0, from), condition: sql.slice(from, to) };
}

/**
 * The line's statement, held to what it meant: messages of this account that were there when it was
 * written. Nothing for any other statement.
 */
function replayable(line: BackupJournalLine, account: string): SqlStatement | undefined {
  const split = CHANGES_MESSAGES.test(line.sql) && splitAtCondition(line.sql);
  if (!split) return undefined;
  return {
    sql: `${split.head.replace(/\sINDEXED\s+BY\s+\w+/i, "")} (${split.condition})
      AND isMessageFor = ? AND ${WRITTEN_AT} <= ?`,
    params: [...line.params, account, line.ts],
  };
}

/** In the order in which the changes were made. One that fails doesn't hold up the others. */
export async function replayChanges(
  db: DatabaseConnection,
  lines: readonly BackupJournalLine[],
  account: string,
): Promise<ReplayCounts> {
  const counts: ReplayCounts = { applied: 0, notInSnapshot: 0, failed: 0 };
  for (const line of [...lines].sort((one, other) => one.seq - other.seq)) {
    const statement = replayable(line, account);
    if (!statement) {
      counts.notInSnapshot += 1;
      continue;
    }
    try {
      await db.execute(statement);
      counts.applied += 1;
    } catch (error) {
      // A full disk says nothing about the change, which is owed until there is room.
      if (isDiskFull(error)) throw error;
      counts.failed += 1;
    }
  }
  return counts;
}
