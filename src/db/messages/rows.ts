/** The statements on messages from which the files beside this one build theirs. */
import { tolerate } from "@/core/debugLog";
import type { SqlStatement } from "@/device";
import { ERASED_TEXTS, type MessageRecord, messageFrom } from "@/wire/records/message";
import { readRows, write } from "../engine/execute";
import { toSqlParam, type Values } from "../engine/statements";
import type { TableName } from "../schema/catalogue";
import type { messageIndexes } from "../schema/tables/messageIndexes";
import type { Filter } from "./filter";

export type IndexName = keyof typeof messageIndexes;

/**
 * The planner has no statistics and takes any index that starts with account and chat for as good
 * as the next, so a statement that depends on a narrow one names it.
 */
export function messagesBy(index?: IndexName): string {
  return index ? `messages INDEXED BY messages_${index}` : "messages";
}

interface Selection {
  index?: IndexName;
  /** ORDER BY and LIMIT. */
  rest?: string;
}

export async function selectMessages(
  filter: Filter,
  { index, rest = "" }: Selection = {},
): Promise<MessageRecord[]> {
  const sql = `SELECT * FROM ${messagesBy(index)} WHERE ${filter.sql} ${rest}`;
  return (await readRows(sql, filter.params)).map(messageFrom);
}

/** For reads that show an empty list sooner than fail. */
export function listMessages(filter: Filter, selection?: Selection): Promise<MessageRecord[]> {
  return tolerate("Reading messages", selectMessages(filter, selection), []);
}

export async function findMessage(
  filter: Filter,
  { index, rest = "" }: Selection = {},
): Promise<MessageRecord | null> {
  return (await listMessages(filter, { index, rest: `${rest} LIMIT 1` }))[0] ?? null;
}

/** A filter for another table names that one's columns. */
export function removal({ sql, params }: Filter, table: TableName = "messages"): SqlStatement {
  return { sql: `DELETE FROM ${table} WHERE ${sql}`, params };
}

/** The columns whose values aren't `undefined`. */
function assigned(values: Values<"messages">) {
  const given = Object.entries(values).filter(([, value]) => value !== undefined);
  return {
    columns: given.map(([column]) => `${column} = ?`),
    params: given.map(([, value]) => toSqlParam(value)),
  };
}

export function setStatement(
  values: Values<"messages">,
  filter: Filter,
  index?: IndexName,
): Required<Pick<SqlStatement, "sql" | "params">> {
  const { columns, params } = assigned(values);
  return {
    sql: `UPDATE ${messagesBy(index)} SET ${columns.join(", ")} WHERE ${filter.sql}`,
    params: [...params, ...filter.params],
  };
}

/** The content decoded, or a bare path as the `path` of a record. */
export const VISUAL = `CASE WHEN json_valid(content) AND json_valid(content ->> '$') THEN content ->> '$'
  ELSE json_object('path', content) END`;

/**
 * Writes one part of a picture's content. Its caption may be edited while its file is fetched, so
 * neither change may write back the other's old value. `beside` are other columns.
 */
export function setVisualStatement(
  part: "path" | "text",
  value: string,
  { sql, params }: Filter,
  beside: Values<"messages"> = {},
): SqlStatement {
  const others = assigned(beside);
  const columns = [`content = json_set(${VISUAL}, '$.${part}', ?)`, ...others.columns];
  return {
    sql: `UPDATE messages SET ${columns.join(", ")} WHERE ${sql}`,
    params: [value, ...others.params, ...params],
  };
}

export async function setColumns(
  values: Values<"messages">,
  filter: Filter,
  index?: IndexName,
): Promise<void> {
  const { sql, params } = setStatement(values, filter, index);
  await write(sql, params);
}

/** For writes that their callers start and leave: a failure is logged. */
export function setColumnsQuietly(
  values: Values<"messages">,
  filter: Filter,
  index?: IndexName,
): Promise<void> {
  return tolerate("Changing messages", setColumns(values, filter, index));
}

/** An empty record is stored as the empty text. */
export function jsonColumn(record: object): string {
  return Object.keys(record).length > 0 ? JSON.stringify(record) : "";
}

/** What is left of a message whose words must go. */
export const BLANKED = Object.fromEntries(ERASED_TEXTS.map((name) => [name, ""]));
