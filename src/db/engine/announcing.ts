import { paced } from "@/core/async/paced";
import { announceChatChanges, type ChatChange } from "@/core/chats/chatChanges";
import { logFailure } from "@/core/debugLog";
import type { DatabaseConnection, SqlResult, SqlStatement } from "@/device";
import { mayChangeChats, startChangeLog, takeChanges } from "../schema/changeLog";

/** A single change is announced at once; a flood of them no more often than this. */
const PAUSE_MS = 50;

let noteBesideLog: ((change: ChatChange) => void) | undefined;
let beginLogAhead = async (): Promise<void> => {};

/** The first write needs what notes the chats that change. Whoever knows of an idle database has it made ahead. */
export const getReadyToWrite = (): Promise<void> => beginLogAhead();

/** For what a chat keeps outside the database. It is announced together with the rows' changes. */
export function noteChatChange(change: ChatChange): void {
  noteBesideLog?.(change);
}

/**
 * The same connection, which announces the chats that its commits have changed. That happens in a
 * later turn, when the operation that wrote has brought its caches in step.
 */
export function announcing(connection: DatabaseConnection): DatabaseConnection {
  let begun: Promise<void> | undefined;
  /** The engine answers in turn, so this comes ahead of the first write. A start only reads until the PIN is typed. */
  function beginLog(): Promise<void> {
    begun ??= startChangeLog(connection).catch((error: unknown) => {
      begun = undefined;
      logFailure("Noting the chats that change", error);
    });
    return begun;
  }
  beginLogAhead = beginLog;
  const noted: ChatChange[] = [];
  const announcement = paced(
    "Announcing changed chats",
    async () => {
      await beginLog();
      announceChatChanges([...(await takeChanges(connection)), ...noted.splice(0)]);
    },
    { pauseMs: PAUSE_MS },
  );
  noteBesideLog = (change) => {
    noted.push(change);
    announcement.request();
  };

  function follow(results: readonly SqlResult<unknown>[]): void {
    if (results.some(({ rowsAffected }) => rowsAffected > 0)) announcement.request();
  }

  return {
    ...connection,
    async execute<Row>(statement: SqlStatement) {
      const isFollowed = mayChangeChats(statement);
      if (isFollowed) void beginLog();
      const result = await connection.execute<Row>(statement);
      if (isFollowed) follow([result]);
      return result;
    },
    async transaction(statements, dispensable) {
      const isFollowed = statements.some(mayChangeChats);
      if (isFollowed) void beginLog();
      const results = await connection.transaction(statements, dispensable);
      if (isFollowed) follow(results);
      return results;
    },
    close() {
      noteBesideLog = undefined;
      beginLogAhead = async () => {};
      announcement.stop();
      return connection.close();
    },
  };
}
