/** The rows that go when a device is cut down to one account. `?1` is that account throughout. */
import { logFailure, tolerate } from "@/core/debugLog";
import { NO_USER } from "../engine/account";
import { readCount, write } from "../engine/execute";
import { type TableName, tableNames, tableOf } from "../schema/catalogue";
import { IS_KEPT_FRIEND } from "./keptFriends";

const OWNED_TABLES = tableNames.filter((table) => tableOf(table).owner);

const UNOWNED_TABLES: readonly TableName[] = [
  "s_messages",
  "s_group_messages",
  "messageDeliveryReports",
  "mediaUpdates",
  "launchLinks",
];

const OWN_CHATS = "(SELECT chatId FROM conversations WHERE isChatFor = ?1)";

interface Removal {
  label: string;
  table: TableName;
  condition: string;
  /** The name of these rows in the report. */
  counted: string;
}

/**
 * An owner stored with blanks or a ".0" is still the same account, and rows of the device belong to
 * no other account.
 */
function ofOtherAccounts(table: TableName): Removal {
  const owner = `trim(${tableOf(table).owner})`;
  const isDevice = table === "settings" ? ` OR ${owner} IN ('', '${NO_USER}')` : "";
  return {
    label: table === "user" ? "other user accounts" : `${table} of other accounts`,
    table,
    condition: `NOT (${owner} = ?1 OR rtrim(${owner}, '0') = ?1 || '.'${isDevice})`,
    counted: "deleteOtherAccounts",
  };
}

/** The accounts themselves go last: a run that is cut short still knows whose keys to remove. */
const REMOVALS: readonly Removal[] = [
  ofOtherAccounts("messages"),
  {
    label: "orphaned messages (chat gone)",
    table: "messages",
    condition: `isMessageFor = ?1 AND conversationId NOT IN ${OWN_CHATS}`,
    counted: "deleteOrphaned",
  },
  {
    label: "friends not kept",
    table: "friends",
    condition: `friendId IN (SELECT friendId FROM friends f WHERE friendOf = ?1 AND NOT ${IS_KEPT_FRIEND})`,
    counted: "deleteNotKept",
  },
  {
    label: "group keys for chats gone",
    table: "groupKeys",
    condition: `isKeyFor = ?1 AND groupId NOT IN ${OWN_CHATS}`,
    counted: "deleteForMissingChats",
  },
  ...OWNED_TABLES.filter((table) => table !== "messages" && table !== "user").map(ofOtherAccounts),
  ofOtherAccounts("user"),
];

const EMPTIED_TABLES: readonly { label: string; table: TableName }[] = [
  { label: "same account pendingEvents", table: "pendingSocketEvents" },
  { label: "delivery reports", table: "messageDeliveryReports" },
];

export type RowReport = Partial<Record<TableName, Record<string, number | string>>>;

export async function countRemovableRows(account: string): Promise<RowReport> {
  const count = (from: string, params: string[] = []) =>
    tolerate("Counting rows", readCount(`SELECT count(*) FROM ${from}`, params), "table missing");

  const report: RowReport = {};
  for (const table of OWNED_TABLES) report[table] = { total: await count(table) };
  for (const { table, condition, counted } of REMOVALS) {
    const rows = await count(`${table} WHERE ${condition}`, [account]);
    report[table] = { ...report[table], [counted]: rows };
  }
  for (const table of UNOWNED_TABLES) {
    report[table] = { total: await count(table), note: "no owner column: review, not deleted" };
  }
  return report;
}

/** Goes on after a failure, and gives the labels of the steps that failed. */
export async function deleteRemovableRows(account: string): Promise<string[]> {
  const failed: string[] = [];
  const remove = (label: string, from: string, params: string[] = []) =>
    write(`DELETE FROM ${from}`, params).catch((error: unknown) => {
      logFailure(`Cleaning up ${label}`, error);
      failed.push(label);
    });

  for (const { label, table, condition } of REMOVALS) {
    await remove(label, `${table} WHERE ${condition}`, [account]);
  }
  for (const { label, table } of EMPTIED_TABLES) await remove(label, table);
  return failed;
}
