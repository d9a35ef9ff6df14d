import type { SqlResult } from "@/device";
import { readRow, write, writeAll } from "../engine/execute";
import { insertStatement } from "../engine/statements";
import type { Row } from "../schema/catalogue";

const DELETE_ALL = "DELETE FROM currentUser";

/** On a full disk the table still names whoever has signed out. Only the next start goes by that. */
let isSignedOut = false;

export async function getCurrentUser(): Promise<string | null> {
  if (isSignedOut) return null;
  return (await readRow<Row<"currentUser">>("SELECT * FROM currentUser"))?.currentUser || null;
}

export async function setCurrentUser(currentUser: string): Promise<void> {
  isSignedOut = false;
  await writeAll([{ sql: DELETE_ALL }, insertStatement("currentUser", { currentUser })]);
}

/** In force at once; resolves when it is stored. */
export function deleteCurrentUser(): Promise<SqlResult> {
  isSignedOut = true;
  return write(DELETE_ALL);
}
