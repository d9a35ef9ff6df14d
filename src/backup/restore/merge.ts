/** Turns a snapshot into rows of the database. */

import { inBackground, logFailure, tolerate } from "@/core/debugLog";
import { dbService } from "@/db";
import { recallRestored } from "@/db/conversations/protections";
import { getDB } from "@/db/engine/connection";
import { dropWaitingCopy } from "@/db/engine/copies";
import { MARKER_LIFE_MS } from "@/db/messages/delete/markers";
import { ALIVE, WAITS } from "@/db/messages/filter";
import { columnsOf, tableOf } from "@/db/schema/catalogue";
import { notingChatsOnce } from "@/db/schema/changeLog";
import { addMissingTablesAndColumns } from "@/db/schema/install";
import { upgradeFrom, upgradingAgainFrom } from "@/db/schema/migrations";
import { device, type SqlRow, type SqlStatement } from "@/device";
import { DatabaseOpenError, isDiskFull, SqlError } from "@/device/errors";
import { AMENDING, followChange } from "@/messaging/chats/amendments";
import { applyErasure } from "@/messaging/control/chats/erased";
import { ExpectedError } from "@/wire/expected";
import { listFrom, parseJson } from "@/wire/json";
import { messageFrom } from "@/wire/records/message";
import { qlog } from "../log";
import { getBackupSecretKey } from "../secretKey";
import {
  BACKUP_SNAPSHOT_TABLES,
  SNAPSHOT_TIME_TABLE,
  type SnapshotTableSpec,
} from "../snapshot/tables";
import { isMediaRestorePending, setRestoreState } from "../state/restore";
import { untilPurged } from "../state/untilPurged";
import { refreshChats } from "./chats";
import { noteRestoreFailure } from "./failure";
import { type FirstWords, letFirstWordsWait, unsentInGroups } from "./firstWords";
import { applyPendingChangesToSnapshot } from "./replay";

const FILE = "arriving.sqlite";
const SCHEMA = "rb";

/**
 * Opens the snapshot by itself, so that nothing which is done to it can reach the live rows. Rows that can't be upgraded
 * there come as they are. What it resolves with belongs in their commit, and has the next start upgrade them.
 */
async function bringUpToDate(account: string, key: string): Promise<SqlStatement[]> {
  const snapshot = await device.database.open(FILE, key);
  try {
    const { rows } = await snapshot.execute<{ builtAt: number; version?: number | null }>({
      sql: `SELECT * FROM ${SNAPSHOT_TIME_TABLE}`,
    });
    const { builtAt = 0, version } = rows[0] ?? {};
    const upgraded = version ?? 0;
    // An earlier release may have made the snapshot.
    await addMissingTablesAndColumns(snapshot);
    await applyPendingChangesToSnapshot(snapshot, account, builtAt);
    return (await upgradeFrom(snapshot, upgraded)) ? [] : upgradingAgainFrom(upgraded);
  } finally {
    await snapshot.close();
  }
}

/** A row that is stored takes no more than its table's `onConflict` says, so a restore that is repeated adds nothing. */
function mergeOf(spec: SnapshotTableSpec, account: string): SqlStatement {
  const { table, scopeColumn, excludeWhere = "1", isErased = "0", restored = {} } = spec;
  const definitions: Record<string, string> = tableOf(table).columns;
  // Row numbers are given anew.
  const columns = columnsOf(table).filter((name) => !definitions[name]?.includes("PRIMARY KEY"));
  const same = [scopeColumn, ...(spec.identity ?? [])]
    .map((column) => `stored.${column} IS ${table}.${column}`)
    .join(" AND ");
  const isStored = spec.identity
    ? `EXISTS (SELECT 1 FROM main.${table} stored WHERE ${same})`
    : "0";
  return {
    sql: `INSERT INTO main.${table} (${columns.join(", ")})
      SELECT ${columns.map((name) => restored[name] ?? name).join(", ")} FROM ${SCHEMA}.${table}
      WHERE ${scopeColumn} = ? AND ${excludeWhere} AND NOT (${isErased}) AND NOT ${isStored}
      ON CONFLICT DO ${spec.onConflict ? `UPDATE SET ${spec.onConflict}` : "NOTHING"}`,
    params: [account],
  };
}

interface Erased extends SqlRow {
  chatId: string;
  author: string;
  createds: string;
  /** Of a chat that went as a whole. */
  chatUpTo: number | null;
}

/** What waits here, and was erased for everybody on the other phone. If it never left that, the server doesn't tell. */
const TAKEN_BACK = `SELECT here.conversationId, here.created, here.user
  FROM main.messages here CROSS JOIN ${SCHEMA}.messages there
  WHERE here.id IN (SELECT id FROM main.messages WHERE isMessageFor = ?1 AND user = ?1 AND ${WAITS})
    AND there.isMessageFor = ?1 AND there.conversationId = here.conversationId
    AND there.created = here.created AND there.user = ?1 AND there.isMsgDeleted = 1`;

/**
 * The account may have come back to a phone that still has what was erased on the other one since. By name: a chat that
 * was erased there may have more here, which nobody meant. What had its effect as it came is noted like an erasure, but
 * may live on as a line.
 */
const erasedSince = (account: string): SqlStatement => ({
  // Not by `NOT IN`: of several columns, the engine reads the whole list for each that isn't there.
  sql: `WITH gone(chatId, messageId, author) AS (
      SELECT chatId, messageId, author FROM ${SCHEMA}.erasedMessages WHERE erasedFor = ?1
      UNION ALL ${TAKEN_BACK})
    SELECT m.conversationId AS chatId, m.user AS author, json_group_array(m.created) AS createds,
      (SELECT upTo FROM ${SCHEMA}.erasures e WHERE e.erasedFor = ?1 AND e.chatId = m.conversationId
        AND e.chatId NOT IN (SELECT chatId FROM ${SCHEMA}.conversations)) AS chatUpTo
    FROM gone CROSS JOIN main.messages m
    WHERE m.isMessageFor = ?1 AND m.conversationId = gone.chatId
      AND m.created = gone.messageId AND ifnull(m.user, '') = gone.author AND gone.author <> ''
      AND ((gone.chatId, gone.messageId, gone.author) IN (
        SELECT conversationId, created, ifnull(user, '') FROM ${SCHEMA}.messages
        WHERE isMessageFor = ?1 AND ${ALIVE})) IS NOT TRUE
    GROUP BY m.conversationId, m.user`,
  params: [account],
});

async function eraseHereToo(erased: readonly Erased[], account: string): Promise<void> {
  for (const { chatId, author, createds } of erased) {
    const ids = listFrom(parseJson(createds)).map(String);
    await dbService.getAnddeleteMessagesByArrayIdsForMe(chatId, ids, { account, author });
  }
  for (const [chatId, upTo] of new Map(erased.map((one) => [one.chatId, one.chatUpTo]))) {
    // Takes the chat off the list if nothing is left in it, not even a newer draft.
    const erasure = { upTo: upTo ?? 0, seenUpTo: 0, madeElsewhere: true };
    if (upTo) await applyErasure(chatId, erasure, account);
  }
  await dbService.deleteNotedFiles();
}

/**
 * Something may still wait on such a phone that has left the other one since, or waits there for its author's word. What is
 * about to leave in both goes on waiting: the backup may be this phone's own.
 */
const unsentHere = (account: string): SqlStatement => ({
  sql: `UPDATE main.messages AS here SET isMsgSent = there.isMsgSent,
      isMessageDelivered = there.isMessageDelivered, dotBadge = there.dotBadge
    FROM ${SCHEMA}.messages there
    WHERE here.id IN (SELECT id FROM main.messages WHERE isMessageFor = ?1 AND user = ?1 AND ${WAITS})
      AND there.isMessageFor = ?1 AND there.conversationId = here.conversationId
      AND there.created = here.created AND there.user = ?1
      AND (there.isMsgSent = 1 OR there.isMessageDelivered = 0)`,
  params: [account],
});

interface Changed extends SqlRow {
  noted: string;
  author: string;
  at: number;
}

const AMENDED = Object.values(AMENDING).flatMap(({ columns }) => columns);
const amendedIn = (table: string) => AMENDED.map((column) => `${table}.${column}`).join(", ");

/**
 * Such a phone also shows texts and reactions as they were before the other one changed them. Each notes when that was.
 * None that was a month old as the snapshot was made: earlier releases forgot such notes, so this phone may not know of a later change.
 */
const changedSince = (account: string): SqlStatement => ({
  sql: `SELECT there.*, note.messageId AS noted, note.author AS author, note.erasedAt AS at
    FROM ${SCHEMA}.erasedMessages note
    CROSS JOIN main.messages m CROSS JOIN (SELECT * FROM ${SCHEMA}.messages WHERE ${ALIVE}) there
    WHERE note.erasedFor = ?1 AND m.isMessageFor = ?1
      AND note.erasedAt > (SELECT builtAt FROM ${SCHEMA}.${SNAPSHOT_TIME_TABLE}) - ?2
      AND m.conversationId = note.chatId
      AND m.created = substr(note.messageId, 1, instr(note.messageId, ' ') - 1)
      AND there.isMessageFor = ?1 AND there.conversationId = m.conversationId
      AND there.created = m.created AND there.user = m.user
      AND (${amendedIn("there")}) IS NOT (${amendedIn("m")})`,
  params: [account, MARKER_LIFE_MS],
});

async function changeHereToo(changed: readonly Changed[], account: string): Promise<void> {
  for (const { noted, author, at, ...row } of changed) {
    const type = noted.slice(noted.indexOf(" ") + 1);
    await followChange(messageFrom(row), { type, author, at }, account);
  }
}

async function merge(
  account: string,
  key: string,
  catchingUp: readonly SqlStatement[],
): Promise<readonly FirstWords[]> {
  const db = await getDB();
  await db.attach(FILE, SCHEMA, key);
  let erased: readonly Erased[] = [];
  let changed: readonly Changed[] = [];
  let unsent: readonly FirstWords[] = [];
  try {
    erased = (await db.execute<Erased>(erasedSince(account))).rows;
    changed = (await db.execute<Changed>(changedSince(account))).rows;
    const merges = BACKUP_SNAPSHOT_TABLES.map((spec) => mergeOf(spec, account));
    // One commit: a failure, or a kill, leaves everything as it was.
    const results = await db.transaction(
      notingChatsOnce(account, [
        unsentHere(account),
        ...merges,
        ...recallRestored(account),
        ...catchingUp,
      ]),
    );
    qlog(
      "restore: rows",
      results.map(({ rowsAffected }) => rowsAffected),
    );
    unsent = (await db.execute<FirstWords>(unsentInGroups(SCHEMA, account))).rows;
  } finally {
    await db.detach(SCHEMA);
  }
  await eraseHereToo(erased, account);
  await dbService.deleteMarkedCalls(account);
  await changeHereToo(changed, account);
  return unsent;
}

const DAMAGED = new RegExp(`malformed|not a database|no such table: ${SNAPSHOT_TIME_TABLE}`);

function explain(error: unknown): void {
  const isUnreadable =
    (error instanceof DatabaseOpenError && error.reason === "unreadable") ||
    (error instanceof SqlError && DAMAGED.test(error.message));
  if (isDiskFull(error)) noteRestoreFailure("no-space");
  else if (isUnreadable) noteRestoreFailure("cannot-open");
  else {
    noteRestoreFailure("merge-threw", error);
    logFailure("Restoring a backup", error);
  }
}

/**
 * Adds the rows of a snapshot to the database. It replaces none: the server no longer has messages that
 * came since the sign-in. Resolves with whether it worked, and notes the failure.
 */
export async function applyRestoreFromFile(
  path: string,
  account: string,
  purged = untilPurged(account),
): Promise<boolean> {
  const key = getBackupSecretKey(account);
  if (!key) {
    noteRestoreFailure("no-key");
    return false;
  }
  if (!(await device.files.exists(path))) {
    noteRestoreFailure("file-missing", path);
    return false;
  }
  // Media that an earlier restore still owes stay owed.
  const stateBefore = isMediaRestorePending(account) ? "media" : "";
  // Otherwise the database might be copied amid the restore: that happens while nobody touches the
  // phone.
  dropWaitingCopy();
  try {
    await device.database.remove(FILE);
    await device.database.importFrom(path, FILE);
    const catchingUp = await bringUpToDate(account, key);
    await setRestoreState(account, "db");
    if (purged.aborted) throw new ExpectedError("The backup has been deleted meanwhile");
    const unsent = await merge(account, key, catchingUp);
    inBackground("Letting first words wait", letFirstWordsWait(unsent, account));
    // The rows are back: nothing that fails here undoes that.
    await tolerate("Following a restore", refreshChats(account));
    return true;
  } catch (error) {
    await setRestoreState(account, stateBefore);
    explain(error);
    return false;
  } finally {
    await device.database.remove(FILE);
    dbService.backupDatabase();
  }
}
