import { generateRandomString } from "@/core/helpers/random";
import type { SqlStatement } from "@/device";
import { type MessageRecord, messageFrom } from "@/wire/records/message";
import { writeAll } from "../../engine/execute";
import { wipeTraces } from "../../engine/traces";
import type { Filter } from "../filter";
import { setStatement } from "../rows";
import { markersFor } from "./markers";

const GARBAGE_LENGTH = 30;

export function removal({ sql, params }: Filter): SqlStatement {
  return { sql: `DELETE FROM messages WHERE ${sql}`, params };
}

function earliestOf(messages: readonly MessageRecord[]): number {
  return messages.reduce((first, { created }) => Math.min(first, Number(created) || 0), Infinity);
}

/** Makes the changes in one commit, and gives the rows as they were so that their files can go. */
export async function changeRows(
  rows: Filter,
  changes: readonly SqlStatement[],
): Promise<MessageRecord[]> {
  const read = { sql: `SELECT * FROM messages WHERE ${rows.sql}`, params: rows.params };
  const [before] = await writeAll([read, ...changes]);
  return before?.rows.map(messageFrom) ?? [];
}

/** The same for changes that take words away, which a restored copy must not bring back. */
export async function eraseRows(
  rows: Filter,
  changes: readonly SqlStatement[],
): Promise<MessageRecord[]> {
  const erased = await changeRows(rows, changes);
  if (erased.length > 0) await wipeTraces(earliestOf(erased));
  return erased;
}

/** Overwrites and deletes in one commit, so that no kill leaves the garbage behind as a message. */
export function shred(rows: Filter): Promise<MessageRecord[]> {
  const garbage = setStatement({ content: generateRandomString(GARBAGE_LENGTH) }, rows);
  return eraseRows(rows, [markersFor(rows), garbage, removal(rows)]);
}

export function createdsOf(messages: readonly MessageRecord[]): string[] {
  return messages.map(({ created }) => created);
}
