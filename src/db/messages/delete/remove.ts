import { generateRandomString } from "@/core/helpers/random";
import { deleteMessageFilesWithoutAddingGarbage } from "@/core/media/mediaFiles";
import type { SqlStatement } from "@/device";
import { type MessageRecord, messageFrom } from "@/wire/records/message";
import { readRow, writeAll } from "../../engine/execute";
import { wipeTraces } from "../../engine/traces";
import { and, type Filter, typeHas } from "../filter";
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

export const WITH_FILES = typeHas("ownsFiles");

/** The rows go in one commit with the other `changes`; their files follow once that has held. */
export async function removeWithFiles(rows: Filter, ...changes: SqlStatement[]): Promise<void> {
  const [oldest, media] = await Promise.all([
    readRow<{ created: string | null }>(
      `SELECT min(created) AS created FROM messages WHERE ${rows.sql}`,
      rows.params,
    ),
    changeRows(and(rows, WITH_FILES), [removal(rows), ...changes]),
  ]);
  await deleteMessageFilesWithoutAddingGarbage(media);
  if (oldest?.created) await wipeTraces(Number(oldest.created) || 0);
}
