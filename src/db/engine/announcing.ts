import { paced } from "@/core/async/paced";
import { announceChatChanges, type ChatChange } from "@/core/chats/chatChanges";
import type { DatabaseConnection, SqlResult, SqlStatement } from "@/device";
import { startChangeLog, takeChanges } from "../schema/changeLog";

/** A single change is announced at once; a flood of them no more often than this. */
const PAUSE_MS = 50;

let noteBesideLog: ((change: ChatChange) => void) | undefined;

/** For what a chat keeps outside the database. It is announced together with the rows' changes. */
export function noteChatChange(change: ChatChange): void {
  noteBesideLog?.(change);
}

/**
 * The same connection, which announces the chats that its commits have changed. That happens in a
 * later turn, when the operation that wrote has brought its caches in step.
 */
export async function announcing(connection: DatabaseConnection): Promise<DatabaseConnection> {
  await startChangeLog(connection);
  const noted: ChatChange[] = [];
  const announcement = paced(
    "Announcing changed chats",
    async () => announceChatChanges([...(await takeChanges(connection)), ...noted.splice(0)]),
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
      const result = await connection.execute<Row>(statement);
      follow([result]);
      return result;
    },
    async transaction(statements, dispensable) {
      const results = await connection.transaction(statements, dispensable);
      follow(results);
      return results;
    },
    close() {
      noteBesideLog = undefined;
      announcement.stop();
      return connection.close();
    },
  };
}
