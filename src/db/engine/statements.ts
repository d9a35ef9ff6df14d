import type { SqlParam, SqlStatement } from "@/device";
import {
  type Column,
  type GivenColumn,
  givenColumns,
  hasColumn,
  type TableName,
} from "../schema/catalogue";

/** Values by column. An `undefined` one is left out; lists and records are stored as JSON text. */
export type Values<Name extends TableName> = { [Key in Column<Name>]?: unknown };

/**
 * The columns that `Given` doesn't mention. By them the compiler asks whoever inserts a row for each; an
 * `undefined` value leaves one to its default.
 */
export type Unnamed<Name extends TableName, Given> = {
  readonly [Key in Exclude<GivenColumn<Name>, keyof Given>]: unknown;
};

/** Columns that must all equal their values. */
export type Where<Name extends TableName> = { [Key in Column<Name>]?: SqlParam };

export interface InsertOptions<Name extends TableName> {
  /** On a collision keep the stored row, replace it, or overwrite all of its columns but these. */
  onConflict?: "ignore" | "replace" | { keep: readonly Column<Name>[] };
  /** Nothing is inserted when this condition holds. */
  unless?: SqlStatement | undefined;
}

export function toSqlParam(value: unknown): SqlParam {
  if (value === undefined || value === null) return null;
  if (typeof value === "string" || typeof value === "number" || typeof value === "boolean") {
    return value;
  }
  return JSON.stringify(value);
}

/** "?, ?, ?" for an IN list. */
export function placeholders(values: readonly unknown[]): string {
  return values.map(() => "?").join(", ");
}

/** The listed fields of a record, with NULL for those it lacks. */
export function pickColumns<Key extends string>(
  record: { readonly [Field in NoInfer<Key>]?: unknown },
  columns: readonly Key[],
): { [Field in Key]?: unknown } {
  const picked: { [Field in Key]?: unknown } = {};
  for (const column of columns) picked[column] = record[column] ?? null;
  return picked;
}

/** The record less these of its columns. */
export function without<Record extends object>(
  record: Record,
  columns: readonly (keyof Record)[],
): Partial<Record> {
  const rest: Partial<Record> = { ...record };
  for (const column of columns) delete rest[column];
  return rest;
}

/** Records come from peers too: only the catalogue's own names ever become statement text. */
function written(
  table: TableName,
  values: Readonly<Record<string, unknown>>,
): { columns: string[]; params: SqlParam[] } {
  const columns: string[] = [];
  const params: SqlParam[] = [];
  for (const column of Object.keys(values)) {
    const value = values[column];
    if (value === undefined || !hasColumn(table, column)) continue;
    columns.push(column);
    params.push(toSqlParam(value));
  }
  return { columns, params };
}

function condition(table: TableName, where: object): { sql: string; params: SqlParam[] } {
  const columns = Object.keys(where);
  if (columns.length === 0 || !columns.every((column) => hasColumn(table, column))) {
    throw new Error(`A condition on ${table} must name columns of that table`);
  }
  return {
    sql: columns.map((column) => `${column} = ?`).join(" AND "),
    params: Object.values(where).map(toSqlParam),
  };
}

export function insertStatement<Name extends TableName, Given extends Values<Name>>(
  table: Name,
  values: Given & Unnamed<Name, Given>,
  { onConflict, unless }: InsertOptions<Name> = {},
): SqlStatement {
  const { columns, params } = written(table, values);
  const verb = onConflict === "replace" ? "INSERT OR REPLACE" : "INSERT";
  const row = unless
    ? `SELECT ${placeholders(params)} WHERE NOT ${unless.sql}`
    : `VALUES (${placeholders(params)})`;
  params.push(...(unless?.params ?? []));
  let sql = `${verb} INTO ${table} (${columns.join(", ")}) ${row}`;
  // Not OR IGNORE, which would also pass over a missing value in silence.
  if (onConflict === "ignore") sql += " ON CONFLICT DO NOTHING";
  if (typeof onConflict === "object") {
    const overwritten = givenColumns(table).filter((column) => !onConflict.keep.includes(column));
    const assignments = overwritten.map((column) => `${column} = excluded.${column}`);
    sql += ` ON CONFLICT DO UPDATE SET ${assignments.join(", ")}`;
  }
  return { sql, params };
}

/** "INSERT INTO … SELECT …", with an SQL expression for each column. */
export function insertSelecting<Name extends TableName>(
  table: Name,
  row: Readonly<Record<GivenColumn<Name>, string>>,
): string {
  const expressions = Object.values(row).join(", ");
  return `INSERT INTO ${table} (${Object.keys(row).join(", ")}) SELECT ${expressions}`;
}

const isSame = (some: readonly string[], others: readonly string[]) =>
  some.length === others.length && some.every((name, at) => name === others[at]);

/**
 * For many rows of another device, which cross to the engine as one text: a statement for each would
 * take both sides many times the memory. Their row numbers are given anew, and what is stored already
 * stays as it is.
 */
export function insertStatements<Name extends TableName, Given extends Values<Name>>(
  table: Name,
  rows: readonly (Given & Unnamed<Name, Given>)[],
): SqlStatement[] {
  const lots: { names: string[]; lot: unknown[][] }[] = [];
  for (const row of rows) {
    const names = Object.keys(row);
    const last = lots.at(-1);
    if (last && isSame(last.names, names)) last.lot.push(Object.values(row));
    else lots.push({ names, lot: [Object.values(row)] });
  }
  const given: readonly string[] = givenColumns(table);
  return lots.map(({ names, lot }) => {
    const [first = []] = lot;
    const places = [...names.keys()].filter((at) => given.includes(names[at] ?? ""));
    // The engine searches each row of the text for every value, so values that all rows share are bound once.
    const differing = places.filter((at) => lot.some((values) => values[at] !== first[at]));
    const common = places.filter((at) => !differing.includes(at));
    const text = lot.map((values) => differing.map((at) => toSqlParam(values[at])));
    return {
      sql: `INSERT INTO ${table} (${[...common, ...differing].map((at) => names[at]).join(", ")})
        SELECT ${[...common.map(() => "?"), ...differing.map((_, at) => `value ->> ${at}`)].join(", ")}
        FROM jsonb_each(?) WHERE true ON CONFLICT DO NOTHING`,
      params: [...common.map((at) => toSqlParam(first[at])), JSON.stringify(text)],
    };
  });
}

export function updateStatement<Name extends TableName>(
  table: Name,
  values: Values<Name>,
  where: Where<Name>,
): SqlStatement {
  const { columns, params } = written(table, values);
  const assignments = columns.map((column) => `${column} = ?`).join(", ");
  const filter = condition(table, where);
  return {
    sql: `UPDATE ${table} SET ${assignments} WHERE ${filter.sql}`,
    params: [...params, ...filter.params],
  };
}

export function deleteStatement<Name extends TableName>(
  table: Name,
  where: Where<Name>,
): SqlStatement {
  const { sql, params } = condition(table, where);
  return { sql: `DELETE FROM ${table} WHERE ${sql}`, params };
}

export function selectStatement<Name extends TableName>(
  table: Name,
  where: Where<Name>,
): SqlStatement {
  const { sql, params } = condition(table, where);
  return { sql: `SELECT * FROM ${table} WHERE ${sql}`, params };
}
