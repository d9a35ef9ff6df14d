import type { ColumnValue, Table } from "./table";
import { accountTables } from "./tables/accounts";
import { chatTables } from "./tables/chats";
import { generalTables } from "./tables/general";
import { messageTables } from "./tables/messages";
import { stickerTables } from "./tables/stickers";

/**
 * Every table, once. Creation, repair and row types all come from here, so a new table, column or
 * index needs no migration: only a change to stored data does.
 */
export const DBSchema = {
  ...messageTables,
  ...chatTables,
  ...stickerTables,
  ...accountTables,
  ...generalTables,
};

export type TableName = keyof typeof DBSchema;
type ColumnsOf<Name extends TableName> = (typeof DBSchema)[Name]["columns"];
export type Column<Name extends TableName> = keyof ColumnsOf<Name> & string;

/** A column that a new row is given. Its number comes from the engine. */
export type GivenColumn<Name extends TableName> = {
  [Key in Column<Name>]: ColumnsOf<Name>[Key] extends `${string}PRIMARY KEY${string}` ? never : Key;
}[Column<Name>];

/** A row as `SELECT *` gives it. */
export type Row<Name extends TableName> = {
  -readonly [Key in keyof ColumnsOf<Name>]: ColumnValue<ColumnsOf<Name>[Key]>;
};

export function isTableName(name: string): name is TableName {
  return Object.hasOwn(DBSchema, name);
}

export const tableNames: readonly TableName[] = Object.keys(DBSchema).filter(isTableName);

/** The table's definition, for code that treats all tables alike. */
export function tableOf(name: TableName): Table {
  return DBSchema[name];
}

export function hasColumn<Name extends TableName>(table: Name, name: string): name is Column<Name> {
  return Object.hasOwn(DBSchema[table].columns, name);
}

export function columnsOf<Name extends TableName>(table: Name): Column<Name>[] {
  return Object.keys(DBSchema[table].columns).filter((name) => hasColumn(table, name));
}

export function givenColumns<Name extends TableName>(table: Name): Column<Name>[] {
  return columnsOf(table).filter((name) => !tableOf(table).columns[name]?.includes("PRIMARY KEY"));
}
