/**
 * The engine itself keeps out what comes for an erased account, so no answer that was on its way can bring
 * anybody back. The list lives in memory only.
 */
import { reachesUpTo } from "@/core/erasure";
import type { SqlStatement } from "@/device";
import { type TableName, tableNames, tableOf } from "./catalogue";

export const CLOSED = "The account has been erased here";

/** These tables keep out what was erased, and name nobody. */
const RECORDS_OF_ERASURES: readonly TableName[] = ["erasedMessages", "erasures"];

function isAboutPeople(table: TableName): boolean {
  const { owner, erased } = tableOf(table);
  if (!owner || RECORDS_OF_ERASURES.includes(table)) return false;
  return !erased || reachesUpTo("people").some((reach) => erased[reach]);
}

const refusals = tableNames.filter(isAboutPeople).map((table) => ({
  sql: `CREATE TEMP TRIGGER IF NOT EXISTS ${table}_closed BEFORE INSERT ON main.${table}
    WHEN new.${tableOf(table).owner} IN (SELECT account FROM closedAccounts)
    BEGIN SELECT RAISE(ABORT, '${CLOSED}'); END`,
}));

export function closingTo(accounts: Iterable<string>): SqlStatement[] {
  return [
    { sql: "CREATE TEMP TABLE IF NOT EXISTS closedAccounts (account PRIMARY KEY)" },
    ...refusals,
    { sql: "DELETE FROM temp.closedAccounts" },
    {
      sql: "INSERT INTO temp.closedAccounts SELECT value FROM json_each(?)",
      params: [JSON.stringify([...accounts])],
    },
  ];
}
