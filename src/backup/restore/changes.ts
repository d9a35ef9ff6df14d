/** The journal's statements, on their way back into a database. */
import { WRITTEN_AT } from "@/db/messages/delete/markers";
import { isTableName, tableOf } from "@/db/schema/catalogue";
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

const TEXT = /'(?:[^']|'')*'/g;
/**
 * What the patterns here would read otherwise than the engine does: all but plain signs, as in comments and other
 * quotes, and a word right behind "?1".
 */
const HIDES = /--|\?\d+[a-z_]|[^\w \n?(),.=<>!|+*-]/i;
/** A text, a list that is bound, a table that is read by itself, and whatever else may name a table. */
const SOURCES =
  /'(?:[^']|'')*'|\bFROM\s+(?:json_each\(\?\)|(\w+)(?:\s+INDEXED\s+BY\s+\w+)?)(?=\s*(?:\)|WHERE\b))|\b(?:FROM|JOIN)\b|\bIN\b(?!\s*\()/gi;

/**
 * What follows the statement's verb, reading nothing but this account's rows. A journal is written by whoever
 * has the account, who need not be whoever has the others on this phone.
 */
function readingOwnRows(sql: string, account: string): string | undefined {
  if (HIDES.test(sql.replace(TEXT, ""))) return undefined;
  let isOwn = true;
  const own = sql.replace(SOURCES, (source: string, table = "") => {
    if (/^'|json_each\(\?\)$/i.test(source)) return source;
    const owner = isTableName(table) && tableOf(table).owner;
    if (!owner) isOwn = false;
    return `FROM (SELECT * FROM ${table} WHERE ${owner} = '${account}')`;
  });
  return isOwn ? own : undefined;
}

const GIVES_AWAY = /\bSET\b.*\bisMessageFor\b/is;

/**
 * The line's statement, held to what it meant: messages of this account that were there when it was
 * written. Nothing for any other statement.
 */
function replayable(line: BackupJournalLine, account: string): SqlStatement | undefined {
  const [verb = ""] = CHANGES_MESSAGES.exec(line.sql) ?? [];
  const rest = verb && readingOwnRows(line.sql.slice(verb.length), account);
  const split = rest && splitAtCondition(verb + rest);
  if (!split || GIVES_AWAY.test(split.head)) return undefined;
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
