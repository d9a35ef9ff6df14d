import { generateRandomString } from "@/core/helpers/random";
import { deleteMessageFilesWithoutAddingGarbage, type MediaOwner } from "@/core/media/mediaFiles";
import type { SqlStatement } from "@/device";
import { isDiskFull } from "@/device/errors";
import { type MessageRecord, messageFrom } from "@/wire/records/message";
import { readRow, readRows, writeAll } from "../../engine/execute";
import { wipeTraces } from "../../engine/traces";
import { and, type Filter, oneOf } from "../filter";
import { setStatement } from "../rows";
import { deleteNotedFiles, noteFiles, WITH_FILES } from "./files";
import { markersFor, markersForErased } from "./markers";

const GARBAGE_LENGTH = 30;
/** Rows that go together from a disk without room for all at once. */
const [FIRST_LOT, LARGEST_LOT] = [20, 1000];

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

/**
 * The same for changes that take words away, which a restored copy must not bring back. The files are
 * noted, so that they go even if the app is killed before its caller comes to them.
 */
export async function eraseRows(
  rows: Filter,
  changes: readonly SqlStatement[],
): Promise<MessageRecord[]> {
  const erased = await changeRows(rows, [noteFiles(rows), ...changes]);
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

/** With the `changes` in one commit. What it notes of files is left to the caller. */
async function remove(
  rows: Filter,
  changes: readonly SqlStatement[],
  notes: readonly SqlStatement[] = [noteFiles(rows)],
): Promise<void> {
  const [oldest] = await Promise.all([
    readRow<{ created: string | null }>(
      `SELECT min(created) AS created FROM messages WHERE ${rows.sql}`,
      rows.params,
    ),
    writeAll([...notes, removal(rows), ...changes]),
  ]);
  if (oldest?.created) await wipeTraces(Number(oldest.created) || 0);
}

/** The rows go in one commit with the other `changes`; their files follow once that has held. */
export async function removeWithFiles(rows: Filter, ...changes: SqlStatement[]): Promise<void> {
  await remove(rows, changes);
  await deleteNotedFiles();
}

/** The same for a chat that somebody erases, and waits for: one of years has thousands of files. */
export async function removeAheadOfFiles(rows: Filter, ...changes: SqlStatement[]): Promise<void> {
  await remove(rows, changes, [noteFiles(rows), markersForErased(rows)]);
  void deleteNotedFiles();
}

/**
 * Until its commit has reached the database's file, a deletion takes as much room as the pages that it
 * changes. So each lot leaves an empty log for the next. They grow: what is noted of a lot's files takes the
 * place of the rows before it.
 */
async function removeInLots(rows: Filter, withFiles: Filter): Promise<void> {
  const lotOf = (most: number) =>
    readRows<{ id: number }>(`SELECT id FROM messages WHERE ${rows.sql} ORDER BY id LIMIT ?`, [
      ...rows.params,
      most,
    ]);
  let most = FIRST_LOT;
  // What didn't fit has filled the log with the room that was left.
  await wipeTraces(0);
  for (let lot = await lotOf(most); lot.length > 0; lot = await lotOf(most)) {
    const ids = lot.map(({ id }) => id);
    try {
      await writeAll([noteFiles(and(withFiles, oneOf("id", ids))), removal(oneOf("id", ids))]);
      most = Math.min(2 * most, LARGEST_LOT);
    } catch (error) {
      if (!isDiskFull(error) || ids.length === 1) throw error;
      most = Math.ceil(ids.length / 4);
    }
    await wipeTraces(0);
  }
}

/** The same for an account that goes: after a kill, the rows still tell the next run what is left. */
export async function removeFilesFirst(rows: Filter, ...changes: SqlStatement[]): Promise<void> {
  const onPhone = and(rows, WITH_FILES, "(isMine = 1 OR isMediaDownloaded = 1)");
  // No more of each row than leads to its files: an account of years has tens of thousands.
  const owners = await readRows<MediaOwner & { id: number }>(
    `SELECT id, created, type, content FROM messages WHERE ${onPhone.sql}`,
    onPhone.params,
  );
  const haveGone = await deleteMessageFilesWithoutAddingGarbage(owners);
  const gone = oneOf("id", haveGone ? owners.map(({ id }) => id) : []);
  const left = and(rows, { ...gone, sql: `NOT ${gone.sql}` });
  const removeAll = () => remove(rows, changes, [noteFiles(left)]);
  await removeAll().catch(async (error: unknown) => {
    if (!isDiskFull(error)) throw error;
    await removeInLots(rows, left);
    await removeAll();
  });
  await deleteNotedFiles();
}
