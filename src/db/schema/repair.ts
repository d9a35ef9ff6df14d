import type { DatabaseConnection } from "@/device";
import { SqlError } from "@/device/errors";
import { hasColumn, tableNames, tableOf } from "./catalogue";

const MISSING_COLUMN = /(?:has no column named|no such column:) (?:\w+\.)?(\w+)/;

const STORED_COLUMNS = `SELECT t.name || '.' || c.name AS name
  FROM sqlite_master t, pragma_table_info(t.name) c WHERE t.type = 'table'`;

function isDuplicateColumn(error: unknown): boolean {
  return error instanceof SqlError && /duplicate column name/i.test(error.message);
}

/** Whether a statement failed for want of a column that the catalogue knows. */
export function isRepairable(error: unknown): boolean {
  const column = error instanceof SqlError ? MISSING_COLUMN.exec(error.message)?.[1] : undefined;
  return column !== undefined && tableNames.some((table) => hasColumn(table, column));
}

/** Gives every table the catalogue's columns that it lacks. */
export async function addMissingColumns(connection: DatabaseConnection): Promise<void> {
  const { rows } = await connection.execute<{ name: string }>({ sql: STORED_COLUMNS });
  const stored = new Set(rows.map((row) => row.name));
  for (const table of tableNames) {
    for (const [column, definition] of Object.entries(tableOf(table).columns)) {
      if (stored.has(`${table}.${column}`)) continue;
      try {
        await connection.execute({
          sql: `ALTER TABLE ${table} ADD COLUMN ${column} ${definition}`,
        });
      } catch (error) {
        // Two statements can miss the same column; the other's repair serves both.
        if (!isDuplicateColumn(error)) throw error;
      }
    }
  }
}
