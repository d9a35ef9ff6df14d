import { createStore } from "@/core/createStore";
import { type DatabaseConnection, device, type SqlResult, type SqlStatement } from "@/device";
import { type TableName, tableNames, tableOf } from "./catalogue";
import { checkUpgradedVersion, migrations } from "./migrations";
import { addMissingColumns } from "./repair";

function createTable(name: TableName): SqlStatement {
  const columns = Object.entries(tableOf(name).columns).map((column) => column.join(" "));
  return { sql: `CREATE TABLE IF NOT EXISTS ${name} (${columns.join(", ")})` };
}

function createIndexes(table: TableName): SqlStatement[] {
  return Object.entries(tableOf(table).indexes ?? {}).map(([name, { on, unique, where }]) => {
    const kind = unique ? "UNIQUE INDEX" : "INDEX";
    const filter = where ? ` WHERE ${where}` : "";
    return { sql: `CREATE ${kind} IF NOT EXISTS ${table}_${name} ON ${table} (${on})${filter}` };
  });
}

const allOf = <Made>(make: (table: TableName) => Made) => tableNames.map((table) => make(table));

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
  device.ciphers.createHash(
    JSON.stringify([migrations.version, allOf(createTable), allOf(createIndexes)]),
  );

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

/**
 * Runs at every open, so a start that was killed midway is simply finished. The engine itself counts the changes of
 * a file's schema. So where nothing has touched it since this release was last done, one question is enough.
 */
export async function installSchema(connection: DatabaseConnection): Promise<void> {
  const { wanted, mark, isNew } = await stateOf(connection);
  if (mark === wanted) return;
  isUpgrading.set(!isNew);
  try {
    const isUpgraded = await installTables(connection);
    // Last, so that a migration can first remove the rows that a new unique index would refuse.
    const indexes = allOf(createIndexes).flat();
    // Over years of messages each takes long. Whoever closes the app meanwhile keeps those that are made.
    for (const commit of isNew ? [indexes] : indexes.map((index) => [index]))
      await connection.transaction(commit);
    if (!isUpgraded) return;
    const done = await stateOf(connection);
    await connection.execute({ sql: `PRAGMA user_version = ${done.wanted}` });
  } finally {
    isUpgrading.set(false);
  }
}
