/*
 * Fills a phone's history, backs it up while new messages keep arriving, wipes it and restores it.
 * One phone is registered when the module loads, and the exported functions share it and its
 * database. A round trip runs fill, backUp, loseAll and restore in that order, with history read
 * before and after for comparison and leftovers telling which database files remain.
 */
import { loadLowerFloors, register } from "@testing/phones/registration";
import { installDevice } from "@/device";
import { openBrowserDevice } from "@/device/browser";

const KEY = "5e".repeat(32);
const CHATS = 100;

async function startPhone() {
  const device = await openBrowserDevice();
  // The app modules below are imported only once the device is installed, and the key is saved
  // before the phone is handed out, so no backup can start without it.
  installDevice(device);
  const client = { ...(await loadLowerFloors()), device };
  const { backupSecrets } = await import("@/core/prefs/backupPrefs");
  const { getDB } = await import("@/db/engine/connection");
  const { userNumber: account } = await register(client);
  await backupSecrets.secretKey.of(account).save(KEY);
  return {
    ...client,
    ...(await import("@/backup/bucket/session")),
    ...(await import("@/backup/bucket/transfer")),
    ...(await import("@/backup/snapshot/build")),
    ...(await import("@/backup/restore/sequence")),
    ...(await import("@/backup/restore/failure")),
    account,
    db: await getDB(),
  };
}

const phone = startPhone();

const message = (created: string) => ({
  conversationId: "chat_room_0",
  created,
  time: created,
  type: "text",
  content: "while it runs",
});

export async function fill(messages: number): Promise<void> {
  const { db, account } = await phone;
  // Message i goes to room i % 100, so 250 messages put three in each of the rooms 1 to 50 and two
  // in each of the others.
  await db.execute({
    sql: `WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < ?)
      INSERT INTO messages (isMessageFor, conversationId, created, time, user, type, content, isMine)
      SELECT ?, 'chat_room_' || i % ${CHATS}, i, i, '222222222', 'text', 'message ' || i, 0 FROM n`,
    params: [messages, account],
  });
}

/** Makes a backup while messages are still being stored, and resolves with how many those were. */
export async function backUp() {
  const { account, dbService, ...backup } = await phone;
  if (!(await backup.ensureBucketSession("test"))) throw new Error("There is no session");
  let isDone = false;
  const stored = (async () => {
    const snapshot = await backup.buildBackupDatabase(account);
    const path = typeof snapshot === "object" ? snapshot.path : "";
    return backup.uploadBackupFile(path, account);
  })().finally(() => {
    // Runs on failure too, so the loop below ends and awaiting stored then throws the error.
    isDone = true;
  });
  let added = 0;
  while (!isDone) {
    // These numbers start at 10,000,000, the bound below which the digest counts, so messages from
    // fill stay apart as long as it stores fewer than that.
    await dbService.addMessage(message(String(10_000_000 + added++)));
    await new Promise((resolve) => setTimeout(resolve, 20));
  }
  return { key: await stored, added };
}

const digest = `SELECT count(*) AS messages, sum(created) AS created, sum(length(content)) AS letters
  FROM messages WHERE CAST(created AS INTEGER) < 10000000`;

/** A digest of the history, without the messages that came during the backup. */
export const history = async () => (await (await phone).db.execute({ sql: digest })).rows[0];

export async function loseAll(): Promise<void> {
  await (await phone).db.execute({ sql: "DELETE FROM messages" });
}

export async function restore() {
  const { restoreFromBackup, getLastRestoreFailure } = await phone;
  // The properties are evaluated in order, so the reason is read only after the restore has
  // finished.
  return { isRestored: await restoreFromBackup(), why: getLastRestoreFailure() };
}

/** The files on the phone that a backup or a restore has left. */
export async function leftovers(): Promise<string[]> {
  const { device, account, pruneOldBackups } = await phone;
  await pruneOldBackups(account);
  const files = await device.files.list(`${device.files.folders.documents}/yarvobackup`);
  return files.map(({ name }) => name).filter((name) => name.endsWith(".sqlite"));
}
