import type { Reach } from "@/core/erasure";

/** What follows a column's name in CREATE TABLE. */
type ColumnDefinition = `${"TEXT" | "INTEGER" | "REAL"}${string}`;

export interface Index {
  /** The indexed columns or expressions, as they stand between the brackets. */
  on: string;
  unique?: boolean;
  /** Makes this a partial index, with this condition. */
  where?: string;
}

/**
 * Which of the rows an erasure of an account takes, by how far it goes. Of a table with an owner only that
 * account's are meant.
 */
type Erased = Partial<Record<Reach, string>>;

/** For tables that name nobody but the account itself. */
export const STAYS: Erased = {};
export const ALL_ROWS = "true";

/** Without an owner, rows are the device's, and the table has to say what an erasure takes. */
type Ownership =
  | {
      /** The column that names the account a row belongs to. */
      owner: string;
      /** All rows go with the chats unless the table says otherwise. */
      erased?: Erased;
    }
  | { owner?: never; erased: Erased };

export type Table<Columns = Record<string, ColumnDefinition>> = Ownership & {
  columns: Columns;
  /** Its rows show in no chat, so whoever writes them waits for no news of chats. */
  changesNoChat?: boolean;
  /** An index is made once, by name: one that changes needs a new name. */
  indexes?: Record<string, Index>;
};

/**
 * For the columns of a table whose rows are held as records. It names each field that has no column, and
 * each column that has no field, but for `Others` that no record needs.
 */
export type ColumnsFor<Fields, Others extends string = never> = Record<
  (keyof Fields & string) | Others,
  ColumnDefinition
>;

export function defineTable<const Columns extends Record<string, ColumnDefinition>>(
  table: Table<Columns> & { owner?: NoInfer<keyof Columns> | undefined },
): Table<Columns> {
  return table;
}

export type ColumnValue<Definition> =
  | (Definition extends `TEXT${string}` ? string : number)
  | (Definition extends `${string}${"NOT NULL" | "PRIMARY KEY"}${string}` ? never : null);
