/*
 * Counts rows in two ways: a fixed set of totals read by a single statement, and one count for
 * each table found in the database. The totals succeed or fail together, while a table that can't
 * be counted only marks its own entry.
 */
import { tolerate } from "@/core/debugLog";
import { currentAccount } from "../engine/account";
import { readCount, readRow, readRows } from "../engine/execute";
import { quoted } from "./identifier";
import { HAS_DIRECT_CHAT, IS_IN_A_GROUP } from "./keptFriends";

/**
 * Ends in an open WHERE clause, so the entries below can narrow it with AND.
 */
const OWN_FRIENDS = "friends f WHERE friendOf = ?1";

/**
 * Each name becomes both a column of the result and a field of DatabaseCounts, so renaming one
 * changes what callers receive.
 */
const COUNTED = {
  totalUsers: "user",
  totalConversations: "conversations",
  totalFriends: "friends",
  totalMessages: "messages",
  totalUserConversations: "conversations WHERE isChatFor = ?1",
  totalUserMessages: "messages WHERE isMessageFor = ?1",
  totalUserFreinds: OWN_FRIENDS,
  totalFriendsInContacts: `${OWN_FRIENDS} AND isInMyContacts = 1`,
  totalUserFriendsWithConversations: `${OWN_FRIENDS} AND ${HAS_DIRECT_CHAT}`,
  totalUserFriendsInGroups: `${OWN_FRIENDS} AND ${IS_IN_A_GROUP}`,
  totalUserFriendsInConversationsOrGroups: `${OWN_FRIENDS} AND (${HAS_DIRECT_CHAT} OR ${IS_IN_A_GROUP})`,
};

export type DatabaseCounts = Record<keyof typeof COUNTED, number>;

export async function getDatabaseCounts(): Promise<DatabaseCounts> {
  // The first entry becomes "(SELECT count(*) FROM user) AS totalUsers". As subqueries of one
  // statement, the counts share a single bound account.
  const columns = Object.entries(COUNTED).map(
    ([name, from]) => `(SELECT count(*) FROM ${from}) AS ${name}`,
  );
  const counts = await readRow<DatabaseCounts>(`SELECT ${columns.join(", ")}`, [currentAccount()]);
  if (!counts) throw new Error("The database gave no counts");
  return counts;
}

export interface TableStatistic {
  table_name: string;
  /** -1 when the table could not be counted. */
  row_count: number;
}

/** Every table of the file, the largest first. */
export async function getTableStatistics(): Promise<TableStatistic[]> {
  const tables = await readRows<{ name: string }>(
    "SELECT name FROM sqlite_master WHERE type = 'table' AND name NOT LIKE 'sqlite_%' ORDER BY name",
  );
  const statistics = await Promise.all(
    tables.map(async ({ name }) => ({
      table_name: name,
      row_count: await tolerate(
        "Counting rows",
        readCount(`SELECT count(*) FROM ${quoted(name)}`),
        -1,
      ),
    })),
  );
  // Uncounted tables, at -1, land after empty ones. The sort is stable, so equal counts stay in
  // name order: 5, -1, 0 becomes 5, 0, -1.
  return statistics.sort((one, other) => other.row_count - one.row_count);
}
