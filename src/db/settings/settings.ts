/*
 * Keeps named values in the `settings` table, each under an owner: the signed-in account, or
 * `NO_USER` for the device. A value is turned into text beside its JavaScript type, and reading
 * uses that type to turn it back. Writes go through one upsert, which other modules can also take
 * as a statement for their own batch.
 */
import { tolerate } from "@/core/debugLog";
import type { SqlResult, SqlStatement } from "@/device";
import type { MessageRecord } from "@/wire/records/message";
import { currentAccount, NO_USER } from "../engine/account";
import { deleteRows, findRow, findRows, write } from "../engine/execute";
import { insertSelecting } from "../engine/statements";
import type { Row } from "../schema/catalogue";

export const MY_LAST_MESSAGE_PREFIX = "myLastMsg_";

/**
 * The placeholders are filled in this order: name, value, owner, type. `settingStatement` has to
 * list its parameters the same way.
 */
const ROW = insertSelecting("settings", {
  settingName: "?",
  settingValue: "?",
  settingFor: "?",
  settingValueType: "?",
  dateAdded: "date('now', 'localtime')",
});
/**
 * SQLite needs a WHERE between a SELECT and ON CONFLICT, or it takes ON for part of a join; hence
 * the condition "true" in the plain upsert. `dateAdded` isn't updated, so it keeps the day of the
 * first write.
 */
const upsertIf = (condition: string) => `${ROW} WHERE ${condition} ON CONFLICT DO UPDATE
  SET settingValue = excluded.settingValue, settingValueType = excluded.settingValueType`;
const UPSERT = upsertIf("true");
const IS_STORED = `EXISTS (SELECT 1 FROM messages
  WHERE isMessageFor = ? AND conversationId = ? AND created = ?)`;

function ownerOf(forNoUser = false): string {
  return (!forNoUser && currentAccount()) || NO_USER;
}

/** The value with the type it was written with, or null. */
export async function readSetting(owner: string, name: string): Promise<unknown> {
  const row = await findRow("settings", { settingFor: owner, settingName: name });
  if (!row || row.settingValue === null) return null;
  // The text `true` comes back as a string if its type is "string", and as a boolean if it is
  // "boolean".
  return row.settingValueType === "string" ? row.settingValue : JSON.parse(row.settingValue);
}

export function settingStatement(owner: string, name: string, value: unknown): SqlStatement {
  const text = typeof value === "string" ? value : JSON.stringify(value);
  return { sql: UPSERT, params: [name, text, owner, typeof value] };
}

export async function writeSetting(owner: string, name: string, value: unknown): Promise<void> {
  // Null is what a read gives for a missing setting, so it can't be stored as a value; use
  // `deleteSettingByName` to remove one.
  if (value === null || value === undefined) throw new Error(`The setting ${name} needs a value`);
  const { sql, params } = settingStatement(owner, name, value);
  await write(sql, params);
}

export function getSettingByName(name: string, forNoUser?: boolean): Promise<unknown> {
  return readSetting(ownerOf(forNoUser), name);
}

export function setSettingByName(name: string, value: unknown, forNoUser?: boolean): Promise<void> {
  return writeSetting(ownerOf(forNoUser), name, value);
}

/** Never rejects. A message that has been erased leaves nothing. */
export async function setMyLastMessageLocal(
  message: Pick<MessageRecord, "created" | "type" | "user"> & { chatId?: string },
  openChat: string,
): Promise<void> {
  const owner = ownerOf();
  // An empty `chatId` falls back to the open chat too.
  const chatId = message.chatId || openChat;
  const { params = [] } = settingStatement(owner, MY_LAST_MESSAGE_PREFIX + chatId, message);
  // The message is looked up in the same statement that writes, so an erasure can't slip in
  // between. The three extra parameters belong to `IS_STORED` and must follow the four of the row.
  const stored = write(upsertIf(IS_STORED), [...params, owner, chatId, message.created]);
  await tolerate("Storing the last message", stored);
}

/**
 * Gives the raw rows, with values still as text.
 */
export function getUserSettings(): Promise<Row<"settings">[]> {
  return findRows("settings", { settingFor: currentAccount() });
}

export function deleteSettingByName(name: string): Promise<SqlResult> {
  return deleteRows("settings", { settingFor: ownerOf(), settingName: name });
}

/**
 * Clears the values of one owner: the signed-in account, or the device when nobody is signed in.
 */
export function deleteAllSettings(): Promise<SqlResult> {
  return deleteRows("settings", { settingFor: ownerOf() });
}
