/** Removes rows of messages, and notes what has to be remembered of them. */
import { generateRandomString } from "@/core/helpers/random";
import { deleteMessageFilesWithoutAddingGarbage, type MediaOwner } from "@/core/media/mediaFiles";
import type { SqlStatement } from "@/device";
import { isDiskFull } from "@/device/errors";
import { type MessageRecord, messageFrom } from "@/wire/records/message";
import { readRow, readRows, writeAll } from "../../engine/execute";
import { wipeTraces } from "../../engine/traces";
import { and, type Filter, IN_GROUP, MINE, noneOf, oneOf, REACTED_TO, REACTION } from "../filter";
import { forgetVersions } from "../ifRefused";
import { heldChangesOf } from "../leaving";
import { messagesBy, removal, setStatement } from "../rows";
import { deleteNotedFiles, noteFiles, WITH_FILES } from "./files";
import { markersFor, markersForErased } from "./markers";

const GARBAGE_LENGTH = 30;
/** Rows that go together from a disk without space for all at once. */
const [FIRST_LOT, LARGEST_LOT] = [20, 1000];

function earliestOf(messages: readonly MessageRecord[]): number {
  return messages.reduce((first, { created }) => Math.min(first, Number(created) || 0), Infinity);
}

/** Who was sent these messages, and who has them. Only their author's phone knows that. */
function reportsOf(rows: Filter): SqlStatement {
  const { sql, params } = and(rows, MINE, IN_GROUP);
  return {
    sql: `DELETE FROM messageDeliveryReports WHERE (chatId, messageId) IN
      (SELECT conversationId, created FROM messages WHERE ${sql})`,
    params,
  };
}

/** What is noted of messages elsewhere, and goes ahead of them in the same commit. */
const notedOf = (rows: Filter) => [forgetVersions(rows), heldChangesOf(rows), reportsOf(rows)];

function reactionsTo({ sql, params }: Filter): SqlStatement {
  return {
    sql: `DELETE FROM reactions WHERE (reactionFor, conversationId, messageId) IN
      (SELECT isMessageFor, conversationId, created FROM messages WHERE ${sql})`,
    params,
  };
}

/** What the chat list tells of them. For a few messages only, since it looks at all reactions in their chat. */
function newsOfReactionsTo(rows: Filter): SqlStatement {
  const { sql, params } = and(rows, MINE);
  return {
    sql: `DELETE FROM messages WHERE ${REACTION} AND (isMessageFor, conversationId, ${REACTED_TO}) IN
      (SELECT isMessageFor, conversationId, created FROM messages WHERE ${sql})`,
    params,
  };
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
 * Like `changeRows`, for changes that take words away, which a restored copy must not bring back.
 * The files are noted, so that they go even if the app is killed before its caller comes to them.
 */
export async function eraseRows(
  rows: Filter,
  changes: readonly SqlStatement[],
): Promise<MessageRecord[]> {
  const reactions = [reactionsTo(rows), newsOfReactionsTo(rows)];
  const notes = [noteFiles(rows), ...notedOf(rows), ...reactions];
  const erased = await changeRows(rows, [...notes, ...changes]);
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

/** Statements that keep something of the rows, all or some of them, in the commit that removes these. */
type Notes = (rows: Filter) => SqlStatement[];

/** The ids of the first `most` rows; none once all have gone. */
async function lotOf({ sql, params }: Filter, most: number): Promise<number[]> {
  const lot = await readRows<{ id: number }>(
    `SELECT id FROM ${messagesBy("byKey")} WHERE ${sql} ORDER BY id LIMIT ?`,
    [...params, most],
  );
  return lot.map(({ id }) => id);
}

/**
 * Until its commit has reached the database's file, a deletion takes as much space as the pages that
 * it changes. So each lot begins with an empty log. A lot that only just fits may fail all the
 * same, since its notes make the database's file grow. So no later lot comes near the size of one
 * that didn't fit.
 */
async function removeInLots(rows: Filter, notes: Notes): Promise<void> {
  let [most, largest] = [FIRST_LOT, LARGEST_LOT];
  while (true) {
    await wipeTraces(0);
    const ids = await lotOf(rows, most);
    if (ids.length === 0) return;
    const lot = oneOf("id", ids);
    try {
      await writeAll([...notes(lot), ...notedOf(lot), reactionsTo(lot), removal(lot)]);
      most = Math.min(2 * most, largest);
    } catch (error) {
      if (!isDiskFull(error) || ids.length === 1) throw error;
      largest = Math.ceil(ids.length / 2);
      most = Math.ceil(ids.length / 4);
    }
    await deleteNotedFiles();
  }
}

/**
 * Removes the rows in one commit with the `changes`. On a disk without space for that, the rows go
 * ahead in lots. The changes still come last, so that after a kill nothing looks done, and a repeat
 * finishes it.
 */
export async function removeRows(
  rows: Filter,
  notes: Notes,
  changes: readonly SqlStatement[] = [],
): Promise<void> {
  let wentInLots = false;
  const freeSpace = async () => {
    await removeInLots(rows, notes);
    wentInLots = true;
  };
  const [oldest] = await Promise.all([
    readRow<{ created: string | null }>(
      `SELECT min(created) AS created FROM messages WHERE ${rows.sql}`,
      rows.params,
    ),
    writeAll([...notes(rows), ...notedOf(rows), removal(rows), ...changes], freeSpace),
  ]);
  if (wentInLots || oldest?.created) await wipeTraces(Number(oldest?.created) || 0);
}

/** The rows go in one commit with the other `changes`; their files follow once that has held. */
export async function removeWithFiles(rows: Filter, ...changes: SqlStatement[]): Promise<void> {
  await removeRows(rows, (lot) => [noteFiles(lot)], changes);
  await deleteNotedFiles();
}

/** Like `removeWithFiles`, for a chat that somebody erases, and waits for: a chat of years has thousands of files. */
export async function removeAheadOfFiles(
  rows: Filter,
  closedUpTo: number,
  ...changes: SqlStatement[]
): Promise<void> {
  const notes = (lot: Filter) => [noteFiles(lot), markersForErased(lot, closedUpTo)];
  await removeRows(rows, notes, changes);
  void deleteNotedFiles();
}

/**
 * Like `removeWithFiles`, but files go first, for an account that is removed: after a kill, the
 * rows still tell the next run what is left.
 */
export async function removeFilesFirst(rows: Filter, ...changes: SqlStatement[]): Promise<void> {
  const onPhone = and(rows, WITH_FILES, "(isMine = 1 OR isMediaDownloaded = 1)");
  // No more of each row than leads to its files: an account of years has tens of thousands.
  const owners = await readRows<MediaOwner & { id: number }>(
    `SELECT id, created, type, content FROM messages WHERE ${onPhone.sql}`,
    onPhone.params,
  );
  const haveGone = await deleteMessageFilesWithoutAddingGarbage(owners);
  const isLeft = noneOf("id", haveGone ? owners.map(({ id }) => id) : []);
  await removeRows(rows, (lot) => [noteFiles(and(lot, isLeft))], changes);
  await deleteNotedFiles();
}
