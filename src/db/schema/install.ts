import { createStore } from "@/core/createStore";
import { type DatabaseConnection, device, type SqlResult, type SqlStatement } from "@/device";
import { isDiskFull } from "@/device/errors";
import { type TableName, tableNames, tableOf } from "./catalogue";
import { checkUpgradedVersion, migrations } from "./migrations";
import { addMissingColumns } from "./repair";

function createTable(name: TableName): SqlStatement {
  const columns = Object.entries(tableOf(name).columns).map((column) => column.join(" "));
  return { sql: `CREATE TABLE IF NOT EXISTS ${name} (${columns.join(", ")})` };
}

function createIndexes(table: TableName) {
  return Object.entries(tableOf(table).indexes ?? {}).map(([name, { on, unique, where }]) => {
    const kind = unique ? "UNIQUE INDEX" : "INDEX";
    const filter = where ? ` WHERE ${where}` : "";
    const index = `${table}_${name}`;
    const sql = `CREATE ${kind} IF NOT EXISTS ${index} ON ${table} (${on})${filter}`;
    return { index, statement: { sql }, isNeeded: unique === true };
  });
}

const allOf = <Made>(make: (table: TableName) => Made) => tableNames.map((table) => make(table));

/** Without those that aren't needed, the app is only slower. */
const indexes = allOf(createIndexes).flat();

/** Existing rows stay as they are. */
export async function addMissingTablesAndColumns(connection: DatabaseConnection): Promise<void> {
  await connection.transaction(allOf(createTable));
  await addMissingColumns(connection);
}

/** Makes the database readable, whichever release has written it. False when an upgrade of its rows failed. */
export async function installTables(connection: DatabaseConnection): Promise<boolean> {
  await addMissingTablesAndColumns(connection);
  return checkUpgradedVersion(connection);
}

/** Tells this release's schema from that of every other. */
const ownDigest = () =>
  device.ciphers.createHash(JSON.stringify([migrations.version, allOf(createTable), indexes]));

/** Whether what an earlier release has stored is being made ready, which takes long where there are years of messages. */
export const isUpgrading = createStore(false);

/** The file's mark, and the one that this release leaves on a file whose schema has been changed so many times. */
async function stateOf(connection: DatabaseConnection) {
  const [digest, [changes, mark]] = await Promise.all([
    ownDigest(),
    connection.transaction([{ sql: "PRAGMA schema_version" }, { sql: "PRAGMA user_version" }]),
  ]);
  const valueIn = (result?: SqlResult<unknown>) => Number(Object.values(result?.rows[0] ?? {})[0]);
  // As many digits as the file has room for.
  const wanted = (Number.parseInt(digest.slice(0, 7), 16) + valueIn(changes)) % 16 ** 7;
  return { wanted, mark: valueIn(mark), isNew: valueIn(changes) === 0 };
}

/** Whether the disk had room for it. */
async function fits(work: Promise<unknown>): Promise<boolean> {
  try {
    await work;
    return true;
  } catch (error) {
    if (isDiskFull(error)) return false;
    throw error;
  }
}

/**
 * For what the app can't do without. On a full disk, indexes give it their pages, one after the other. Those of the
 * messages come last: a large one can't even be dropped there.
 */
async function makeAtAnyCost(
  connection: DatabaseConnection,
  make: () => Promise<unknown>,
): Promise<void> {
  for (const { index, isNeeded } of indexes.toReversed()) {
    if (isNeeded) continue;
    if (await fits(make())) return;
    await fits(connection.execute({ sql: `DROP INDEX IF EXISTS ${index}` }));
  }
  await make();
}

async function makeIndexes(connection: DatabaseConnection, isNew: boolean): Promise<void> {
  if (isNew) {
    await connection.transaction(indexes.map(({ statement }) => statement));
    return;
  }
  // Over years of messages each takes long. Whoever closes the app meanwhile keeps those that are made.
  for (const { statement, isNeeded } of indexes) {
    const make = () => connection.execute(statement);
    await (isNeeded ? makeAtAnyCost(connection, make) : fits(make()));
  }
}

async function missingIndexes(connection: DatabaseConnection): Promise<string[]> {
  const sql = "SELECT name FROM sqlite_master WHERE type = 'index'";
  const { rows } = await connection.execute<{ name: string }>({ sql });
  const made = new Set(rows.map(({ name }) => name));
  return indexes.map(({ index }) => index).filter((index) => !made.has(index));
}

/**
 * Runs at every open, so a start that was killed midway is simply finished. The engine itself counts the changes of
 * a file's schema. So where nothing has touched it since this release was last done, one question is enough.
 * Resolves with the indexes for which a full disk has no room: the next start tries again.
 */
export async function installSchema(connection: DatabaseConnection): Promise<string[]> {
  const { wanted, mark, isNew } = await stateOf(connection);
  if (mark === wanted) return [];
  isUpgrading.set(!isNew);
  try {
    let isUpgraded = false;
    await makeAtAnyCost(connection, async () => {
      isUpgraded = await installTables(connection);
    });
    // Last, so that a migration can first remove the rows that a new unique index would refuse.
    await makeIndexes(connection, isNew);
    const missing = await missingIndexes(connection);
    if (isUpgraded && missing.length === 0) {
      const done = await stateOf(connection);
      await connection.execute({ sql: `PRAGMA user_version = ${done.wanted}` });
    }
    return missing;
  } finally {
    isUpgrading.set(false);
  }
}
