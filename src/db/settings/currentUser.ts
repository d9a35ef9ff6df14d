import type { SqlResult } from "@/device";
import { readRow, writeAll } from "../engine/execute";
import { insertStatement } from "../engine/statements";
import type { Row } from "../schema/catalogue";

const DELETE_ALL = "DELETE FROM currentUser";

/** On a full disk the table still names whoever has signed out. Only the next start goes by that. */
let isSignedOut = false;

/** Empty after a sign-out, and null where the table has yet to hear of anybody. */
export async function getCurrentUser(): Promise<string | null> {
  if (isSignedOut) return "";
  return (await readRow<Row<"currentUser">>("SELECT * FROM currentUser"))?.currentUser ?? null;
}

const store = (currentUser: string): Promise<SqlResult[]> =>
  writeAll([{ sql: DELETE_ALL }, insertStatement("currentUser", { currentUser })]);

export async function setCurrentUser(currentUser: string): Promise<void> {
  isSignedOut = false;
  await store(currentUser);
}

/** In force at once; resolves when it is stored. */
export async function deleteCurrentUser(): Promise<void> {
  isSignedOut = true;
  await store("");
}
