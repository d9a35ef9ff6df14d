import type { DatabaseConnection, SqlStatement } from "@/device";
import { type TableName, tableNames, tableOf } from "./catalogue";
import { checkUpgradedVersion } from "./migrations";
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

/** Existing rows stay as they are. */
export async function addMissingTablesAndColumns(connection: DatabaseConnection): Promise<void> {
  await connection.transaction(tableNames.map(createTable));
  await addMissingColumns(connection);
}

/** Makes the database readable, whichever release has written it. */
export async function installTables(connection: DatabaseConnection): Promise<void> {
  await addMissingTablesAndColumns(connection);
  await checkUpgradedVersion(connection);
}

/** Runs at every open and trusts no flag, so a start that was killed midway is simply finished. */
export async function installSchema(connection: DatabaseConnection): Promise<void> {
  await installTables(connection);
  // Last, so that a migration can first remove the rows that a new unique index would refuse.
  await connection.transaction(tableNames.flatMap(createIndexes));
}
