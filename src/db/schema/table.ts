/** What follows a column's name in CREATE TABLE. */
type ColumnDefinition = `${"TEXT" | "INTEGER" | "REAL"}${string}`;

export interface Index {
  /** The indexed columns or expressions, as they stand between the brackets. */
  on: string;
  unique?: boolean;
  /** Makes it a partial index. */
  where?: string;
}

export interface Table<Columns = Record<string, ColumnDefinition>> {
  /** The column that names the account a row belongs to; without one, rows are the device's. */
  owner?: string;
  columns: Columns;
  /** An index is made once, by name: one that changes needs a new name. */
  indexes?: Record<string, Index>;
}

export function defineTable<const Columns extends Record<string, ColumnDefinition>>(
  table: Table<Columns> & { owner?: NoInfer<keyof Columns> },
): Table<Columns> {
  return table;
}

export type ColumnValue<Definition> =
  | (Definition extends `TEXT${string}` ? string : number)
  | (Definition extends `${string}${"NOT NULL" | "PRIMARY KEY"}${string}` ? never : null);
