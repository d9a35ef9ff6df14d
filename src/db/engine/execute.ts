/** Runs SQL statements in the order of their calls, and notes changes for the backup. */
import { inBackground, logFailure } from "@/core/debugLog";
import { backupEngine } from "@/core/engines/backup";
import type { DatabaseConnection, SqlParam, SqlResult, SqlRow, SqlStatement } from "@/device";
import { DatabaseOpenError, isDiskFull } from "@/device/errors";
import { ExpectedError } from "@/wire/expected";
import { type Row, type TableName, tableOf } from "../schema/catalogue";
import { CLOSED } from "../schema/closing";
import { addMissingColumns, isRepairable } from "../schema/repair";
import { type Commit, type FreeSpace, gather, openCommit } from "./commit";
import { getDB, replace } from "./connection";
import { copiesToGiveUp } from "./copies";
import { holdToAccount } from "./journalled";
import { shouldSaveThisChange } from "./journalRules";
import {
  deleteStatement,
  type InsertOptions,
  insertStatement,
  selectStatement,
  type Unnamed,
  updateStatement,
  type Values,
  type Where,
} from "./statements";
import { nameOf, recordTiming } from "./timing";
import { emptyLog } from "./traces";

export type StatementMode = "READ" | "WRITE";
type Params = readonly SqlParam[];

/** On a full disk the copies make way for these, deletions among them: even they need space. */
const CHANGES_ROWS = /^\s*(INSERT|UPDATE|DELETE)\b/i;

/** Gives the connection on which what has failed can be tried once more, or throws the failure. */
async function recover(
  error: unknown,
  connection: DatabaseConnection,
  isRead: boolean | undefined,
): Promise<DatabaseConnection> {
  if (error instanceof DatabaseOpenError) {
    const reopened = await replace(connection);
    // If the engine stopped during a write, nobody knows whether that came through.
    if (isRead || error.reason === "closed") return reopened;
  } else if (isRepairable(error)) {
    await addMissingColumns(connection);
    return connection;
  } else if (error instanceof Error && error.message.includes(CLOSED)) {
    throw new ExpectedError(CLOSED);
  }
  throw error;
}

/** Tasks wait on the one connection promise, so they reach the engine in the order of their calls. */
function enqueueQuery<T>(
  { sql, readOnly }: SqlStatement,
  task: (connection: DatabaseConnection) => Promise<T>,
): Promise<T> {
  return getDB().then(async (connection) => {
    const started = performance.now();
    const result = await task(connection).catch(async (error: unknown) =>
      task(await recover(error, connection, readOnly)),
    );
    recordTiming(sql, started);
    return result;
  });
}

function journal(mode: StatementMode, sql: string, params: Params): void {
  if (shouldSaveThisChange(mode, sql) !== "saved") return;
  if (!holdToAccount(sql, ""))
    logFailure("Journalling a change", new Error(`No restore can repeat: ${nameOf(sql)}`));
  backupEngine.tell("Journalling a change", (backup) => backup.savePendingChange(sql, params));
}

async function runTogether(
  statements: readonly SqlStatement[],
  freeSpace: readonly FreeSpace[] = [],
): Promise<SqlResult[]> {
  const [first] = statements;
  if (!first) return [];
  // A commit that doesn't fit fills the disk with its log. If the log held changes for which the
  // database's file still has to grow, it could never be emptied, and nobody could write any more.
  if (freeSpace.length > 0) inBackground("Emptying the log", emptyLog());
  try {
    return await enqueueQuery({ sql: first.sql }, (connection) =>
      connection.transaction(statements, copiesToGiveUp()),
    );
  } catch (error) {
    if (freeSpace.length === 0 || !isDiskFull(error)) throw error;
    for (const make of freeSpace) await make();
    return runTogether(statements);
  }
}

function runOne<Result>(statement: SqlStatement): Promise<SqlResult<Result>> {
  const join = openCommit()?.join ?? (CHANGES_ROWS.test(statement.sql) ? runTogether : undefined);
  const joined = join?.([statement]);
  // Only the caller knows which columns its statement selects.
  if (joined) return joined.then(([result]) => result as SqlResult<Result>);
  return enqueueQuery(statement, (connection) => connection.execute<Result>(statement));
}

async function runNoted<Result = SqlRow>(
  mode: StatementMode,
  statement: SqlStatement,
): Promise<SqlResult<Result>> {
  const result = await runOne<Result>(statement);
  journal(mode, statement.sql, statement.params ?? []);
  return result;
}

/** Runs one statement, in a commit of its own unless one is open. They run in call order. */
export function ExecuteQuery<Result = SqlRow>(
  mode: StatementMode,
  sql: string,
  params: Params = [],
): Promise<SqlResult<Result>> {
  return runNoted(mode, { sql, params, readOnly: mode === "READ" });
}

/** Several writes in one commit: all of them or none. */
export async function writeAll(
  statements: readonly SqlStatement[],
  ...freeSpace: FreeSpace[]
): Promise<SqlResult[]> {
  const results = await (openCommit()?.join ?? runTogether)(statements, freeSpace);
  for (const { sql, params = [] } of statements) journal("WRITE", sql, params);
  return results;
}

/**
 * Makes one commit of what the operations that `start` calls write before their first wait: all of it
 * or none. What they write after that follows in commits of its own.
 */
export function inOneCommit<Result>(start: (commit: Commit) => Promise<Result>): Promise<Result> {
  return gather(start, runTogether);
}

export function write<Result = SqlRow>(sql: string, params?: Params): Promise<SqlResult<Result>> {
  return ExecuteQuery<Result>("WRITE", sql, params);
}

export async function readRows<Result = SqlRow>(sql: string, params?: Params): Promise<Result[]> {
  return (await ExecuteQuery<Result>("READ", sql, params)).rows;
}

export async function readRow<Result = SqlRow>(
  sql: string,
  params?: Params,
): Promise<Result | null> {
  return (await readRows<Result>(sql, params))[0] ?? null;
}

/** The first column of the first row as a number; 0 without one. */
export async function readCount(sql: string, params?: Params): Promise<number> {
  return Number(Object.values((await readRow(sql, params)) ?? {})[0] ?? 0);
}

export async function findRows<Name extends TableName>(
  table: Name,
  where: Where<Name>,
): Promise<Row<Name>[]> {
  const { sql, params } = selectStatement(table, where);
  return readRows<Row<Name>>(sql, params);
}

export async function findRow<Name extends TableName>(
  table: Name,
  where: Where<Name>,
): Promise<Row<Name> | null> {
  const { sql, params } = selectStatement(table, where);
  return readRow<Row<Name>>(`${sql} LIMIT 1`, params);
}

const writeTo = (table: TableName, statement: SqlStatement): Promise<SqlResult> =>
  runNoted("WRITE", { ...statement, changesNoChat: tableOf(table).changesNoChat });

export async function insertRow<Name extends TableName, Given extends Values<Name>>(
  table: Name,
  values: Given & Unnamed<Name, Given>,
  options?: InsertOptions<Name>,
): Promise<SqlResult> {
  return writeTo(table, insertStatement<Name, Given>(table, values, options));
}

export async function updateRows<Name extends TableName>(
  table: Name,
  values: Values<Name>,
  where: Where<Name>,
): Promise<SqlResult> {
  return writeTo(table, updateStatement(table, values, where));
}

export async function deleteRows<Name extends TableName>(
  table: Name,
  where: Where<Name>,
): Promise<SqlResult> {
  return writeTo(table, deleteStatement(table, where));
}
