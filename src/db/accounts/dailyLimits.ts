/*
 * Keeps one row for each account and kind of limit, stamped with the local date. Saving deletes
 * the old row before inserting the new one, and reading asks for today's date, so figures from an
 * earlier day count as none without being cleared.
 */
import { currentAccount, requireAccount } from "../engine/account";
import { deleteRows, readRow, writeAll } from "../engine/execute";
import type { Row } from "../schema/catalogue";

export interface DailyLimit {
  limitType: string;
  maxLimit: number;
  currentLimit: number;
}

/**
 * SQLite works this out in each statement, so the day turns at local midnight and not at midnight
 * in UTC.
 */
const TODAY = "date('now', 'localtime')";

/** Stores today's figures of one kind in place of any earlier ones. */
export async function addLimit({ limitType, maxLimit, currentLimit }: DailyLimit): Promise<void> {
  const key = [requireAccount(), limitType];
  await writeAll([
    { sql: "DELETE FROM dailyLimits WHERE userNumber = ? AND limitType = ?", params: key },
    {
      sql: `INSERT INTO dailyLimits (userNumber, limitType, maxLimit, currentLimit, date)
        VALUES (?, ?, ?, ?, ${TODAY})`,
      params: [...key, maxLimit, currentLimit],
    },
  ]);
}

export function getTodayLimit(limitType: string): Promise<Row<"dailyLimits"> | null> {
  return readRow<Row<"dailyLimits">>(
    `SELECT * FROM dailyLimits WHERE userNumber = ? AND limitType = ? AND date = ${TODAY}`,
    [currentAccount(), limitType],
  );
}

export async function deleteMyDailyLimit(account = currentAccount()): Promise<void> {
  await deleteRows("dailyLimits", { userNumber: account });
}
