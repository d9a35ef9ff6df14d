/** Own keys only: names come from peers and the server, and "toString" is in every table. */
export function isKeyOf<Table extends object>(table: Table, name: unknown): name is keyof Table {
  return typeof name === "string" && Object.hasOwn(table, name);
}
