import { generateRandomString } from "@/core/helpers/random";
import { deleteMessageFilesWithoutAddingGarbage, type MediaOwner } from "@/core/media/mediaFiles";
import type { SqlResult, SqlStatement } from "@/device";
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

const WITH_FILES = typeHas("ownsFiles");

/** No more of each row than leads to its files: an account of years has tens of thousands. */
function mediaAmong(rows: Filter): SqlStatement {
  const { sql, params } = and(rows, WITH_FILES);
  return { sql: `SELECT created, type, content FROM messages WHERE ${sql}`, params };
}

const ownersIn = (result?: SqlResult): MediaOwner[] =>
  result?.rows.map(({ created, type, content }) => ({
    created: String(created),
    type: String(type),
    content,
  })) ?? [];

/** Without the files of `gone`, which went before. */
async function remove(
  rows: Filter,
  changes: readonly SqlStatement[],
  gone: readonly MediaOwner[] = [],
): Promise<void> {
  const [oldest, [media]] = await Promise.all([
    readRow<{ created: string | null }>(
      `SELECT min(created) AS created FROM messages WHERE ${rows.sql}`,
      rows.params,
    ),
    writeAll([mediaAmong(rows), removal(rows), ...changes]),
  ]);
  const contents = new Set(gone.map(({ content }) => content));
  const left = ownersIn(media).filter(({ content }) => !contents.has(content));
  await deleteMessageFilesWithoutAddingGarbage(left);
  if (oldest?.created) await wipeTraces(Number(oldest.created) || 0);
}

/** The rows go in one commit with the other `changes`; their files follow once that has held. */
export function removeWithFiles(rows: Filter, ...changes: SqlStatement[]): Promise<void> {
  return remove(rows, changes);
}

/** The same for an account that goes: after a kill, the rows still tell the next run what is left. */
export async function removeFilesFirst(rows: Filter, ...changes: SqlStatement[]): Promise<void> {
  const onPhone = and(rows, "(isMine = 1 OR isMediaDownloaded = 1)");
  const [media] = await writeAll([mediaAmong(onPhone)]);
  const owners = ownersIn(media);
  await deleteMessageFilesWithoutAddingGarbage(owners);
  await remove(rows, changes, owners);
}
