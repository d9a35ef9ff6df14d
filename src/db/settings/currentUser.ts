import type { SqlResult } from "@/device";
import { readRow, write, writeAll } from "../engine/execute";
import { insertStatement } from "../engine/statements";
import type { Row } from "../schema/catalogue";

const DELETE_ALL = "DELETE FROM currentUser";

export async function getCurrentUser(): Promise<string | null> {
  return (await readRow<Row<"currentUser">>("SELECT * FROM currentUser"))?.currentUser || null;
}

export async function setCurrentUser(currentUser: string): Promise<void> {
  await writeAll([{ sql: DELETE_ALL }, insertStatement("currentUser", { currentUser })]);
}

export function deleteCurrentUser(): Promise<SqlResult> {
  return write(DELETE_ALL);
}
