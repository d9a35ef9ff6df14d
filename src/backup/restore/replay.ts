/** The changes that were made after the snapshot, from wherever its journal lies. */
import { logFailure, tolerate } from "@/core/debugLog";
import { backupPrefs } from "@/core/prefs/backupPrefs";
import { getDB } from "@/db/engine/connection";
import { insertSelecting } from "@/db/engine/statements";
import { WRITTEN_AT } from "@/db/messages/delete/markers";
import { inChat } from "@/db/messages/filter";
import { removal } from "@/db/messages/rows";
import { clearLeft, settleUnsent } from "@/db/restore/unsent";
import { type DatabaseConnection, device, type SqlParam } from "@/device";
import { EMsgTypes } from "@/wire/enums";
import { getBackupBucketFolder } from "../bucket/session";
import { downloadBackupObject } from "../bucket/transfer";
import { vemmoExportDir } from "../companionFolders";
import { adoptChanges, type BackupJournalLine, readPendingChangesFromFile } from "../journal/file";
import { qlog } from "../log";
import { BACKUP_TRAIL_OBJECT } from "../names";
import { restoreFlowFor } from "../settings";
import { SNAPSHOT_TIME_TABLE } from "../snapshot/tables";
import { getRestoreSource } from "../state/restore";
import { replayChanges } from "./changes";
import { refreshChats } from "./chats";
import { restoreStagingPath } from "./staging";

async function copyFromFolder(account: string, path: string): Promise<string | "missing" | null> {
  const folder = getRestoreSource(account).dir || vemmoExportDir(account);
  const journal = `${folder}/${BACKUP_TRAIL_OBJECT}`;
  if (!folder || !(await device.files.exists(journal))) return "missing";
  const copied = device.files.copy(journal, path).then(() => path);
  return tolerate("Copying the change journal", copied, null);
}

/** Resolves with the path of a copy, which is the caller's to remove, or with `null` for a failure. */
async function downloadPendingChanges(account: string): Promise<string | "missing" | null> {
  const path = restoreStagingPath("trail", account);
  if (getRestoreSource(account).kind === "vemmo" || restoreFlowFor(account) === "vemmo") {
    return copyFromFolder(account, path);
  }
  const folder = getBackupBucketFolder(account);
  if (!folder) return null;
  return downloadBackupObject(`${folder}/${BACKUP_TRAIL_OBJECT}`, path, undefined, account);
}

/** The changes from `since` on; nothing when the journal can't be had now. */
async function changesSince(
  since: number,
  account: string,
): Promise<BackupJournalLine[] | undefined> {
  const path = await downloadPendingChanges(account);
  if (path === null) return undefined;
  if (path === "missing") return [];
  try {
    const lines = await readPendingChangesFromFile(path, account);
    await adoptChanges(account, path);
    const { enabledAt, pendingGeneration } = backupPrefs;
    pendingGeneration.of(account).set(enabledAt.of(account).get());
    return lines.filter(({ ts }) => ts >= since);
  } finally {
    await device.files.remove(path);
  }
}

/** Each change looks for its message, and so does the merge. The snapshot has no index. */
const ADD_INDEX = "CREATE INDEX byKey ON messages (isMessageFor, conversationId, created)";
const NOTE_FILLED_CHATS =
  "CREATE TEMP TABLE filled AS SELECT DISTINCT conversationId FROM messages";

/**
 * An earlier phone of the account may still have the messages as they were, and be about to send them. It goes by what a
 * snapshot notes. Nobody knows when exactly an edit was made, so a later one always holds.
 */
const noting = (name: string, change: string, messageId: string) => `CREATE TEMP TRIGGER ${name}
  AFTER ${change} AND old.user <> ''
  BEGIN ${insertSelecting("erasedMessages", {
    erasedFor: "old.isMessageFor",
    chatId: "old.conversationId",
    messageId,
    author: "old.user",
    erasedAt: "builtAt",
  })} FROM ${SNAPSHOT_TIME_TABLE}; END`;
const NOTE_CHANGES = [
  noting("erased", "DELETE ON main.messages WHEN true", "old.created"),
  noting(
    "edited",
    "UPDATE OF edited ON main.messages WHEN old.isMine = 1",
    `old.created || ' ${EMsgTypes.editMessage}'`,
  ),
];

const CHAT_REMOVAL = removal(inChat("", "")).sql;

/**
 * A chat of disappearing messages alone has none in the snapshot, and goes only if it was erased
 * whole.
 */
function erasedChat({ sql, params }: BackupJournalLine): SqlParam[] {
  const isWhole = sql === CHAT_REMOVAL || sql.startsWith(`${CHAT_REMOVAL} AND ${WRITTEN_AT} <= ?`);
  return isWhole ? params.slice(1, 2) : [];
}

const ADD_ERASED_CHATS = "INSERT INTO filled SELECT value FROM json_each(?)";

/**
 * The journal knows of messages alone, and a chat that was erased went with them. A group of which one
 * is still a member comes with the next connection.
 */
const DROP_EMPTIED_CHATS = `DELETE FROM conversations
  WHERE chatId IN (SELECT conversationId FROM filled)
    AND chatId NOT IN (SELECT conversationId FROM messages)`;

/**
 * Brings a snapshot, which is open by itself, up to date with the journal. If the journal can't be
 * had now, the changes are made later, in the restored database.
 */
export async function applyPendingChangesToSnapshot(
  snapshot: DatabaseConnection,
  account: string,
  builtAt: number,
): Promise<void> {
  const changes = await changesSince(builtAt, account);
  const owed = backupPrefs.replayOwedSince.of(account);
  if (changes) owed.remove();
  else owed.set(builtAt);
  await snapshot.execute({ sql: ADD_INDEX });
  // What waits may have been erased since, so its author is asked.
  if (!changes) await snapshot.execute(settleUnsent);
  if (!changes?.length) return;
  await snapshot.execute({ sql: NOTE_FILLED_CHATS });
  const erased = JSON.stringify(changes.flatMap(erasedChat));
  await snapshot.execute({ sql: ADD_ERASED_CHATS, params: [erased] });
  for (const sql of NOTE_CHANGES) await snapshot.execute({ sql });
  qlog("restore: journal", await replayChanges(snapshot, changes, account));
  await snapshot.execute({ sql: DROP_EMPTIED_CHATS });
}

/** Makes the changes whose journal a restore could not fetch. */
export async function applyMissedPendingChanges(account: string): Promise<void> {
  const owed = backupPrefs.replayOwedSince.of(account);
  if (!owed.get()) return;
  try {
    const changes = await changesSince(owed.get(), account);
    if (!changes) return;
    if (changes.length > 0) {
      const db = await getDB();
      qlog("restore: missed journal", await replayChanges(db, changes, account));
      await db.execute(clearLeft(account));
      await refreshChats(account);
    }
    owed.remove();
  } catch (error) {
    logFailure("Replaying the changes since the backup", error);
  }
}
