/** Journalled statements, as a restore repeats them. */
import { isTableName, tableOf } from "../schema/catalogue";

const CHANGES_MESSAGES =
  /^\s*(?:UPDATE\s+(?:OR\s+IGNORE\s+)?messages\s+(?:INDEXED\s+BY\s+\w+\s+)?SET|DELETE\s+FROM\s+messages\s+WHERE)\s/i;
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
 * The statement, reading and changing messages of this account alone; more conditions may follow. Nothing for one
 * that does anything else, or that can't be read here: such a change is missing after a restore.
 */
export function holdToAccount(sql: string, account: string): string | undefined {
  const [verb = ""] = CHANGES_MESSAGES.exec(sql) ?? [];
  const rest = verb && readingOwnRows(sql.slice(verb.length), account);
  const split = rest && splitAtCondition(verb + rest);
  if (!split || GIVES_AWAY.test(split.head)) return undefined;
  return `${split.head.replace(/\sINDEXED\s+BY\s+\w+/i, "")} (${split.condition})`;
}
