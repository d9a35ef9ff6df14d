import type { Database } from "./database";

/** Everybody waits while that many are deleted. */
export const FORGOTTEN_AT_ONCE = 500;

/** Deletes the oldest of the rows whose `column` lies before `time`, and with them those of the same moment. */
export function forgetOldest(
  db: Database,
  table: string,
  column: string,
  time: number,
  condition = "true",
): void {
  const old = `${column} < ?1 AND ${condition}`;
  db.run(
    `DELETE FROM ${table} WHERE ${old} AND ${column} <= coalesce((
       SELECT ${column} FROM ${table} WHERE ${old}
       ORDER BY ${column} LIMIT 1 OFFSET ${FORGOTTEN_AT_ONCE - 1}), ?1)`,
    time,
  );
}
