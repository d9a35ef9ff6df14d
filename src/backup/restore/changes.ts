/** The journal's statements, on their way back into a database. */
import { holdToAccount } from "@/db/engine/journalled";
import { WRITTEN_AT } from "@/db/messages/delete/markers";
import type { DatabaseConnection, SqlStatement } from "@/device";
import { isDiskFull } from "@/device/errors";
import type { BackupJournalLine } from "../journal/file";

export interface ReplayCounts {
  applied: number;
  /** Statements that change something else than a message. */
  notInSnapshot: number;
  failed: number;
}

/**
 * The line's statement, held to what it meant: messages of this account that were there when it was
 * written. Nothing for any other statement.
 */
function replayable(line: BackupJournalLine, account: string): SqlStatement | undefined {
  const held = holdToAccount(line.sql, account);
  if (!held) return undefined;
  return {
    sql: `${held} AND isMessageFor = ? AND ${WRITTEN_AT} <= ?`,
    params: [...line.params, account, line.ts],
  };
}

/** In the order in which the changes were made. One that fails doesn't hold up the others. */
export async function replayChanges(
  db: DatabaseConnection,
  lines: readonly BackupJournalLine[],
  account: string,
): Promise<ReplayCounts> {
  const counts: ReplayCounts = { applied: 0, notInSnapshot: 0, failed: 0 };
  for (const line of [...lines].sort((one, other) => one.seq - other.seq)) {
    const statement = replayable(line, account);
    if (!statement) {
      counts.notInSnapshot += 1;
      continue;
    }
    try {
      await db.execute(statement);
      counts.applied += 1;
    } catch (error) {
      // A full disk says nothing about the change, which is owed until there is space.
      if (isDiskFull(error)) throw error;
      counts.failed += 1;
    }
  }
  return counts;
}
