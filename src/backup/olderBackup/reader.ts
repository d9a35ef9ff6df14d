/**
 * Reads the database of an account's older backup, which is keyed with that backup's password, through
 * a connection of its own.
 */
import { tolerate } from "@/core/debugLog";
import { insertStatement } from "@/db/engine/statements";
import { mediaOnPhone } from "@/db/messages/media/usage";
import { settleUnsent } from "@/db/restore/unsent";
import type { TableName } from "@/db/schema/catalogue";
import { installTables } from "@/db/schema/install";
import { type DatabaseConnection, device, type SqlParam, type SqlRow } from "@/device";
import { stays } from "../snapshot/tables";

const FILE = "older.sqlite";

const folder = () => `${device.files.folders.library}/LocalDatabase`;

/** Where a downloaded database lies. */
export const databasePath = (fileName: string): string => `${folder()}/${fileName}`;

/** Deletes a closed database, wherever it lies. */
export async function discardDatabase(fileName: string): Promise<void> {
  await device.files.remove(databasePath(fileName));
  await device.database.remove(FILE);
}

/** What a killed app has left of a restore: the person's whole history, as large as it was. */
export async function discardLeftDatabases(): Promise<void> {
  const left = (await device.files.names(folder())).filter((name) =>
    /\.(sqlite|media)$/.test(name),
  );
  for (const name of left) await discardDatabase(name);
}

interface Held {
  fileName: string;
  key: string;
  connection: Promise<DatabaseConnection>;
}

let held: Held | undefined;

/** Resolves with true. The connection is forgotten at once, also when closing it fails. */
async function closeDatabase(): Promise<true> {
  const closing = held;
  held = undefined;
  await (await closing?.connection)?.close();
  return true;
}

async function open(fileName: string, key: string): Promise<DatabaseConnection> {
  await device.database.remove(FILE);
  await device.database.importFrom(databasePath(fileName), FILE);
  return device.database.open(FILE, key);
}

/** The one connection. It is never that of another file, or of another key. */
async function getDB(fileName: string, key: string): Promise<DatabaseConnection> {
  if (held?.fileName === fileName && held.key === key) return held.connection;
  await closeDatabase();
  const opening: Held = { fileName, key, connection: open(fileName, key) };
  held = opening;
  opening.connection.catch(() => {
    if (held === opening) held = undefined;
  });
  return opening.connection;
}

/** Resolves with the file's name. A wrong key rejects with the `DatabaseOpenError` "unreadable". */
async function openBackupDb(key: string, fileName: string): Promise<string> {
  if (!(await device.files.exists(databasePath(fileName)))) {
    throw new Error("There is no such backup on this phone");
  }
  await getDB(fileName, key);
  return fileName;
}

/** Resolves once the database is open and can be read, whichever release has written it. */
async function initDb(key: string, fileName: string): Promise<void> {
  await openBackupDb(key, fileName);
  const older = await getDB(fileName, key);
  await installTables(older);
  await older.execute(settleUnsent);
}

async function ExecuteQuery<Result = SqlRow>(
  sql: string,
  params: readonly SqlParam[] = [],
): Promise<Result[]> {
  if (!held) throw new Error("Database instance is not initialized");
  return (await (await held.connection).execute<Result>({ sql, params })).rows;
}

const getAllFriendsOfQuon = (quon: string) =>
  ExecuteQuery("SELECT * FROM friends WHERE friendOf = ?", [quon]);

/** All messages but those that were to disappear, or to be seen only once. */
const getAllMessagesOfQuon = (quon: string) =>
  ExecuteQuery(`SELECT * FROM messages WHERE isMessageFor = ? AND ${stays("messages")}`, [quon]);

const getAllChatsOfQuon = (quon: string) =>
  ExecuteQuery("SELECT * FROM conversations WHERE isChatFor = ?", [quon]);

function getAllMediaOfQuon(quon: string): Promise<{ type: string; content: string }[]> {
  const { sql, params } = mediaOnPhone(quon);
  const columns = "SELECT type, content FROM messages";
  return ExecuteQuery(`${columns} WHERE ${sql} AND ${stays("messages")}`, params);
}

async function insert(table: TableName, row: SqlRow): Promise<void> {
  const { sql, params } = insertStatement(table, row);
  await ExecuteQuery(sql, params);
}

const addMessage = (row: SqlRow) => insert("messages", { ...row, id: null });

const addConversation = (row: SqlRow) => insert("conversations", { ...row, id: null });

/** A friend who can't be stored is passed over. */
const addFriend = (row: SqlRow) =>
  tolerate("Restoring a friend", insert("friends", { ...row, friendId: null }));

export const BackupDatabaseReader = {
  initDb,
  openBackupDb,
  getDB,
  closeDatabase,
  getAllFriendsOfQuon,
  getAllMessagesOfQuon,
  getAllChatsOfQuon,
  getAllMediaOfQuon,
  addMessage,
  addConversation,
  addFriend,
};
