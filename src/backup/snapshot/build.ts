/**
 * Copies the account's rows into an encrypted file of their own, in slices between which the app goes
 * on writing. What changes meanwhile is noted, and the last step copies it again: the snapshot is as
 * the database was at one moment.
 */

import { logFailure } from "@/core/debugLog";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { getAccurateTime } from "@/core/time/clock";
import { getDB } from "@/db/engine/connection";
import { ALIVE } from "@/db/messages/filter";
import type { TableName } from "@/db/schema/catalogue";
import { DISAPPEARING } from "@/db/schema/tables/messageIndexes";
import { type DatabaseConnection, device, type SqlStatement } from "@/device";
import { isDiskFull } from "@/device/errors";
import { isBackupUndecided } from "../decision";
import { countJournalLines } from "../journal/file";
import { qlog } from "../log";
import { getBackupDir } from "../names";
import { getBackupSecretKey } from "../secretKey";
import { isBackupEnabled } from "../settings";
import { BACKUP_SNAPSHOT_TABLES, SNAPSHOT_TIME_TABLE, type SnapshotTableSpec } from "./tables";

export interface BackupSnapshot {
  path: string;
  /** The number of rows in each table, of all that somebody could miss. */
  counts: Record<string, number>;
  builtAt: number;
  /** How many lines of the change journal the snapshot contains already. */
  journalLines: number;
  /** Changes with whatever is news to another phone, unless the change journal has it. */
  state: number;
  quon: string;
}

const FILE = "leaving.sqlite";
const SCHEMA = "bk";
const FIRST_SLICE_ROWS = 1000;
const SLICE_MS = 40;

const CHANGED = "backupChanged";
const LARGE = BACKUP_SNAPSHOT_TABLES.filter((spec) => spec.isLarge);

const triggersOf = ({ table }: SnapshotTableSpec) =>
  (["INSERT", "UPDATE", "DELETE"] as const).map((verb) => ({
    name: `backup_${table}_${verb}`,
    sql: `CREATE TEMP TRIGGER backup_${table}_${verb} AFTER ${verb} ON main.${table} BEGIN
      INSERT INTO ${CHANGED} VALUES ('${table}', ${verb === "INSERT" ? "new" : "old"}.rowid)
      ON CONFLICT DO NOTHING; END`,
  }));

const startNoting: readonly SqlStatement[] = [
  { sql: `CREATE TEMP TABLE ${CHANGED} (tableName, row, UNIQUE (tableName, row))` },
  ...LARGE.flatMap(triggersOf).map(({ sql }) => ({ sql })),
];

const stopNoting: readonly SqlStatement[] = [
  ...LARGE.flatMap(triggersOf).map(({ name }) => ({ sql: `DROP TRIGGER IF EXISTS temp.${name}` })),
  { sql: `DROP TABLE IF EXISTS temp.${CHANGED}` },
];

/** Makes a stored CREATE TABLE create its table in the snapshot. */
export function retargetDdlToBackupSchema(ddl: string): string {
  return ddl.replace(/^(\s*CREATE\s+TABLE\s+(?:IF\s+NOT\s+EXISTS\s+)?)/i, `$1${SCHEMA}.`);
}

/** Copies those of the account's rows that also meet `among`. */
function copyOf(
  { table, scopeColumn, excludeWhere = "1" }: SnapshotTableSpec,
  account: string,
  among: SqlStatement = { sql: "1" },
): SqlStatement {
  return {
    sql: `INSERT INTO ${SCHEMA}.${table} SELECT * FROM main.${table} NOT INDEXED
          WHERE ${among.sql} AND ${scopeColumn} = ? AND ${excludeWhere}`,
    params: [...(among.params ?? []), account],
  };
}

async function lastRowOf(db: DatabaseConnection, table: TableName): Promise<number> {
  const { rows } = await db.execute<{ last: number | null }>({
    sql: `SELECT max(rowid) AS last FROM main.${table}`,
  });
  return rows[0]?.last ?? 0;
}

function checksumOf(text: string): number {
  let sum = 0;
  for (let at = 0; at < text.length; at++) sum = (Math.imul(sum, 31) + text.charCodeAt(at)) >>> 0;
  return sum;
}

/** 0 while there is nothing that anybody could miss. */
async function stateOf(db: DatabaseConnection, account: string): Promise<number> {
  const rowsOf = async (sql: string) => (await db.execute({ sql, params: [account] })).rows;
  const calls = await rowsOf("SELECT * FROM main.callLogs WHERE isLogFor = ?");
  const notes = await rowsOf("SELECT * FROM main.groupNotes WHERE isNoteFor = ?");
  const lastRow = await lastRowOf(db, "messages");
  const isEmpty = lastRow + calls.length + notes.length === 0;
  return isEmpty ? 0 : checksumOf(JSON.stringify([lastRow, calls, notes]));
}

/** Whether a new snapshot would hold more than the stored one, and its journal. */
export async function hasNews(account: string): Promise<boolean> {
  const state = await stateOf(await getDB(), account);
  // An undecided one may have nothing of what is here, and one that was switched off is offered to nobody.
  const isOwn = isBackupEnabled(account) && !isBackupUndecided(account);
  const stored = isOwn ? backupPrefs.lastState.of(account).get() : 0;
  return state !== stored || (await countJournalLines(account)) > 0;
}

const VIEWED = "instr(ifnull(metaData, ''), '\"viewOnceViewed\":true')";

/** Whether somebody could miss a message that no snapshot holds: one that disappears, or that he may still see once. */
export async function hasFleeting(account: string): Promise<boolean> {
  const fleeting = `${DISAPPEARING} OR isViewOnce = 1 AND isMine IS NOT 1 AND NOT ${VIEWED}`;
  const { rows } = await (await getDB()).execute({
    sql: `SELECT 1 FROM messages WHERE isMessageFor = ? AND (${fleeting}) AND ${ALIVE} LIMIT 1`,
    params: [account],
  });
  return rows.length > 0;
}

/** Resolves with the number of rows. */
async function copyInSlices(
  db: DatabaseConnection,
  spec: SnapshotTableSpec,
  account: string,
): Promise<number> {
  const last = await lastRowOf(db, spec.table);
  let copied = 0;
  let width = FIRST_SLICE_ROWS;
  for (let from = 0; from < last; ) {
    const to = from + width;
    const started = performance.now();
    const slice = { sql: "rowid > ? AND rowid <= ?", params: [from, to] };
    copied += (await db.execute(copyOf(spec, account, slice))).rowsAffected;
    const pace = SLICE_MS / Math.max(1, performance.now() - started);
    width = Math.max(100, Math.round(width * Math.min(2, pace)));
    from = to;
  }
  return copied;
}

/** Brings the slices up to this moment, in one commit with the small tables and the time. */
async function finish(
  db: DatabaseConnection,
  specs: readonly SnapshotTableSpec[],
  account: string,
  counts: Record<string, number>,
): Promise<number> {
  const steps = specs.flatMap(
    (spec): { table: string; sign: 1 | -1; statement: SqlStatement }[] => {
      const { table } = spec;
      if (!spec.isLarge) return [{ table, sign: 1, statement: copyOf(spec, account) }];
      const changed = `rowid IN (SELECT row FROM temp.${CHANGED} WHERE tableName = '${table}')`;
      return [
        { table, sign: -1, statement: { sql: `DELETE FROM ${SCHEMA}.${table} WHERE ${changed}` } },
        { table, sign: 1, statement: copyOf(spec, account, { sql: changed }) },
      ];
    },
  );
  // Taken before the commit: a change that is stamped later may have missed it.
  const builtAt = getAccurateTime();
  const results = await db.transaction([
    ...steps.map(({ statement }) => statement),
    {
      sql: `CREATE TABLE ${SCHEMA}.${SNAPSHOT_TIME_TABLE} AS
        SELECT ? AS builtAt, (SELECT max(version) FROM main.version) AS version`,
      params: [builtAt],
    },
    ...stopNoting,
  ]);
  for (const [at, { table, sign }] of steps.entries()) {
    const before = counts[table];
    if (before !== undefined) counts[table] = before + sign * (results[at]?.rowsAffected ?? 0);
  }
  return builtAt;
}

async function copyRows(db: DatabaseConnection, account: string) {
  const { rows } = await db.execute<{ name: string; sql: string }>({
    sql: "SELECT name, sql FROM main.sqlite_master WHERE type = 'table' AND sql IS NOT NULL",
  });
  const ddl = new Map(rows.map(({ name, sql }) => [name, sql]));
  const specs = BACKUP_SNAPSHOT_TABLES.filter(({ table }) => ddl.has(table));
  await db.transaction([
    ...specs.map(({ table }) => ({ sql: retargetDdlToBackupSchema(ddl.get(table) ?? "") })),
    ...startNoting,
  ]);
  try {
    const counted = specs.filter(({ tellsOfLoss }) => !tellsOfLoss);
    const counts = Object.fromEntries(counted.map(({ table }) => [table, 0]));
    for (const spec of specs.filter(({ isLarge }) => isLarge)) {
      counts[spec.table] = await copyInSlices(db, spec, account);
    }
    const builtAt = await finish(db, specs, account, counts);
    return { counts, builtAt };
  } catch (error) {
    await db.transaction(stopNoting);
    throw error;
  }
}

async function build(account: string, key: string): Promise<BackupSnapshot> {
  // Counted first, so that no change is dropped from the journal that the snapshot lacks.
  const journalLines = await countJournalLines(account);
  const db = await getDB();
  const state = await stateOf(db, account);
  await device.database.remove(FILE);
  await db.attach(FILE, SCHEMA, key);
  try {
    const copy = await copyRows(db, account).finally(() => db.detach(SCHEMA));
    const path = `${getBackupDir()}/${account}_atlas_${copy.builtAt}.sqlite`;
    await device.database.exportTo(FILE, path);
    return { ...copy, path, journalLines, state, quon: account };
  } finally {
    await device.database.remove(FILE);
  }
}

/** `undefined` when the snapshot could not be built for another reason than a full phone. */
export async function buildBackupDatabase(
  account: string,
): Promise<BackupSnapshot | "no-space" | undefined> {
  const key = getBackupSecretKey(account);
  if (!key) return undefined;
  qlog("buildBackupDatabase: START", { account });
  try {
    return await build(account, key);
  } catch (error) {
    logFailure("Building the snapshot", error);
    await pruneOldBackups(account);
    return isDiskFull(error) ? "no-space" : undefined;
  }
}

/** Nothing reads a snapshot that was sent, and what is erased later must not live on in it. */
export async function pruneOldBackups(account: string): Promise<void> {
  try {
    const files = await device.files.list(getBackupDir());
    const own = files.filter(
      ({ name }) => name.startsWith(`${account}_`) && name.endsWith(".sqlite"),
    );
    await device.files.deleteLocalFiles(own.map(({ path }) => path));
  } catch (error) {
    logFailure("Removing a sent snapshot", error);
  }
}
