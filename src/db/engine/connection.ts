import { whenChatsMayShow } from "@/core/appLock";
import { inBackground, tolerate, writeLogToFile } from "@/core/debugLog";
import { closedAccounts } from "@/core/erasure";
import { askModal } from "@/core/modals";
import { prefs } from "@/core/prefs";
import type { DatabaseConnection, SqlResult, SqlStatement } from "@/device";
import { closingTo } from "../schema/closing";
import { installSchema } from "../schema/install";
import { announcing } from "./announcing";
import { copiesToGiveUp, copyWhenIdle, dropWaitingCopy, writeRotatingCopy } from "./copies";
import { openDatabaseFile } from "./open";

declare module "@/core/modals" {
  interface ModalProps {
    BackedupDbModal: { callBack: () => void };
  }
}

/** The notice waits until the first screen has been drawn. */
const AFTER_OPEN_MS = 1000;

let held: Promise<DatabaseConnection> | undefined;
/** Settles when the file is free to be opened again. */
let released: Promise<unknown> = Promise.resolve();
let afterOpen: ReturnType<typeof setTimeout> | undefined;

/**
 * Waits for the chats to show: somebody who leaves the app at its lock closes what lies under that,
 * and wouldn't have read the notice.
 */
async function openDbCrashModal(): Promise<void> {
  await whenChatsMayShow();
  // If the database was opened anew meanwhile, two of these wait, and only the first may ask.
  if (!prefs.DB_REPLACED.get()) return;
  prefs.DB_REPLACED.remove();
  await askModal("BackedupDbModal", "callBack", {});
}

/** For what has to be written before anything can be read: on a full disk the copies make way, or nobody could clear it. */
function withRoom(connection: DatabaseConnection): DatabaseConnection {
  const transaction = (statements: readonly SqlStatement[]) =>
    connection.transaction(statements, copiesToGiveUp());
  return {
    ...connection,
    transaction,
    async execute<Row>(statement: SqlStatement) {
      const [result] = await transaction([statement]);
      // Only the caller knows which columns its statement selects.
      return result as SqlResult<Row>;
    },
  };
}

/** A statement that names one of these indexes does without it, and takes longer. */
function withoutIndexes(
  missing: readonly string[],
  connection: DatabaseConnection,
): DatabaseConnection {
  if (missing.length === 0) return connection;
  const without = ({ sql, ...rest }: SqlStatement): SqlStatement => ({
    sql: sql.replace(/\sINDEXED BY (\w+)/g, (hint, index) => (missing.includes(index) ? "" : hint)),
    ...rest,
  });
  return {
    ...connection,
    execute: (statement) => connection.execute(without(statement)),
    transaction: (statements, dispensable) =>
      connection.transaction(statements.map(without), dispensable),
  };
}

export const emptyLogOf = (connection: DatabaseConnection) =>
  connection.execute({ sql: "PRAGMA wal_checkpoint(TRUNCATE)" });

async function prepare(connection: DatabaseConnection): Promise<DatabaseConnection> {
  try {
    const missing = await installSchema(withRoom(connection));
    // What an index that found no room has left in the log would take it from messages.
    if (missing.length > 0) await tolerate("Emptying the log", emptyLogOf(connection));
    if (closedAccounts.size > 0) await connection.transaction(closingTo(closedAccounts));
    return announcing(withoutIndexes(missing, connection));
  } catch (error) {
    await connection.close();
    throw error;
  }
}

async function connect(): Promise<DatabaseConnection> {
  const ready = await prepare(await openDatabaseFile());
  writeLogToFile("db opened success main HELLO");
  if (prefs.DB_REPLACED.get()) afterOpen = setTimeout(openDbCrashModal, AFTER_OPEN_MS);
  else copyWhenIdle(() => writeRotatingCopy(ready));
  return ready;
}

/** The one connection, with its schema up to date. After a failure the next call tries afresh. */
export function getDB(): Promise<DatabaseConnection> {
  if (!held) {
    const opening = released.then(connect);
    held = opening;
    opening.catch(() => {
      if (held === opening) held = undefined;
    });
  }
  return held;
}

async function disconnect(opening: Promise<DatabaseConnection> | undefined): Promise<void> {
  // An open that failed has told its own callers, and left nothing to close.
  const connection = await opening?.catch(() => undefined);
  clearTimeout(afterOpen);
  dropWaitingCopy();
  await connection?.close();
}

/** Runs `work` on the closed file. Earlier statements run before it; later ones wait and reopen. */
export function whileClosed(work: () => Promise<void>): Promise<void> {
  const opening = held;
  held = undefined;
  const done = released.then(() => disconnect(opening)).then(work);
  released = Promise.allSettled([done]);
  return done;
}

export function closeDB(): Promise<void> {
  return whileClosed(async () => {});
}

/** Replaces a connection that has lost its engine. Resolves with the database opened anew. */
export async function replace(lost: DatabaseConnection): Promise<DatabaseConnection> {
  const opening = held;
  // Every caller that shared the lost connection comes here too, and only the first may close it.
  if ((await opening) === lost && held === opening)
    inBackground("Closing a lost database", closeDB());
  return getDB();
}
