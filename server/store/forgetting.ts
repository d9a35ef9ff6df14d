import type { Database } from "./database";

/** Everybody waits while that many are deleted. */
export const FORGOTTEN_AT_ONCE = 500;

/**
 * Deletes the oldest of the rows whose `column`, a whole number, lies before `time`, and with them those of the same
 * moment. It has one upper bound: by a second one, the engine would read all that has run out.
 */
export function forgetOldest(
  db: Database,
  table: string,
  column: string,
  time: number,
  condition = "true",
): void {
  db.run(
    `DELETE FROM ${table} WHERE ${condition} AND ${column} <= coalesce((
       SELECT ${column} FROM ${table} WHERE ${condition} AND ${column} < ?1
       ORDER BY ${column} LIMIT 1 OFFSET ${FORGOTTEN_AT_ONCE - 1}), ?1 - 1)`,
    time,
  );
}
