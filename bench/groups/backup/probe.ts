/*
 * Runs in the app's page and times a backup and a restore in two ways: through the app's own
 * backup code, and as a bare copy of the same tables with plain database, file and transfer calls.
 * `switchOn` comes before a run, and `restoreBare` needs the object that `runBare` uploaded, which
 * both find through `place`. `keepRunning` and `stopRunning` share a flag and a promise, so that
 * backups can repeat in the background while something else is measured.
 */
import type { DatabaseConnection, ObjectPlace } from "@/device";
import { withoutChangeLog } from "../../bareEngine";

export { addContact, awaitText, openChatWith, pressSend, seed } from "../chat/probe";

/**
 * The copy keeps these names, so one name serves for the delete and for both sides of the insert.
 */
const TABLES = ["messages", "conversations"] as const;
/**
 * The restore happens on another phone than the export, so the key is a constant that both sides
 * have: 64 characters.
 */
const BARE_KEY = "5e".repeat(32);

/** The app's modules read the device as they load, so not before the app has started. */
async function app() {
  const { device } = await import("@/device");
  return {
    device,
    account: (await import("@/core/account")).currentUserNumber(),
    ...(await import("@/core/ownerHere")),
    ...(await import("@/core/typed")),
    ...(await import("@/core/globalState")),
    ...(await import("@/db/engine/connection")),
    ...(await import("@/backup/backupState")),
    ...(await import("@/backup/bucket/session")),
    ...(await import("@/backup/destination")),
    ...(await import("@/backup/keys/phrase")),
    ...(await import("@/backup/keys/service")),
    ...(await import("@/backup/keys/serverSettings")),
    ...(await import("@/backup/names")),
    ...(await import("@/backup/runs/triggers")),
  };
}

/**
 * If `work` rejects, so does this, and a failed run gives no figure.
 */
async function time(work: () => Promise<unknown>): Promise<number> {
  const started = performance.now();
  await work();
  return performance.now() - started;
}

/** Switched on without media. */
export async function switchOn(): Promise<void> {
  const { account, ...backup } = await app();
  const words = await backup.generateRecoveryPhrase();
  backup.admitOwner(account, backup.typed("the PIN"));
  // The order counts, and the chain stops at the first step that reports failure.
  const isOn =
    (await backup.completePhraseSetup(account, words)) &&
    (await backup.saveBackupSettings({ isEnabled: true })) &&
    (await backup.switchBackupDestination(account, "cloud")).ok;
  if (!isOn) throw new Error("Backup could not be switched on");
}

async function backUp(): Promise<void> {
  // Any other outcome throws, since a run that ended early would otherwise pass for a fast one.
  const { outcome } = await (await app()).runBackupNow();
  if (outcome !== "done") throw new Error(`The backup ended in "${outcome}"`);
}

export const run = () => time(backUp);

/**
 * Read only between two backups, so clearing it lets the current one finish.
 */
let isRunning = false;
/**
 * Starts out resolved, so that `stopRunning` returns at once if nothing was started.
 */
let rounds: Promise<void> = Promise.resolve();

/** One backup after the other, until `stopRunning`. Resolves when the first is under way. */
export async function keepRunning(): Promise<void> {
  isRunning = true;
  const start = async () => {
    while (isRunning) await backUp();
  };
  // Not awaited here, because it settles only after `stopRunning` has cleared the flag or a backup
  // has failed.
  rounds = start();
  await untilRunning();
}

/** Between two runs there is a moment in which nothing disturbs anybody. */
export async function untilRunning(): Promise<void> {
  const { backupState } = await app();
  // Only these two phases count as under way. The timeout gives the page's other tasks a turn
  // between two looks.
  while (!["database", "uploading"].includes(backupState.get().runProgress.phase)) {
    await new Promise((resolve) => setTimeout(resolve, 1));
  }
}

export async function stopRunning(): Promise<void> {
  isRunning = false;
  // Waits for the last backup to end, so that it doesn't run on into the next measurement.
  await rounds;
}

async function place(): Promise<ObjectPlace> {
  const { globalState, freshBucketCredentials, getBackupBucketFolder } = await app();
  const credentials = await freshBucketCredentials("bench");
  if (!credentials) throw new Error("There is no session");
  // The name is fixed, so each bare run uploads to the same key and the restore can find it from
  // another phone.
  const key = `${getBackupBucketFolder()}/bare`;
  return { ...credentials, server: globalState.apiUrls.yarvobackup, key };
}

/**
 * A transfer reports its failure as a status, which would otherwise be timed as if it had
 * succeeded.
 */
function requireOk({ status }: { status: string }): void {
  if (status !== "ok") throw new Error(`The transfer ended in "${status}"`);
}

async function copyOut(db: DatabaseConnection): Promise<void> {
  const { account } = await app();
  // CREATE TABLE AS keeps the order of the columns, on which the insert in `restoreBare` relies,
  // but no indexes or constraints.
  await db.execute({
    sql: "CREATE TABLE bare.messages AS SELECT * FROM main.messages WHERE isMessageFor = ?",
    params: [account],
  });
  await db.execute({
    sql: "CREATE TABLE bare.conversations AS SELECT * FROM main.conversations WHERE isChatFor = ?",
    params: [account],
  });
}

/** Copies the same rows into an encrypted file, and uploads that. */
export async function runBare(): Promise<number> {
  const { device, getDB, getBackupDir } = await app();
  const db = await getDB();
  const to = await place();
  const path = `${getBackupDir()}/bare.sqlite`;
  const { signal } = new AbortController();
  // Tables left by a run that broke off would make CREATE TABLE fail.
  await device.database.remove("leaving.sqlite");
  const ms = await time(async () => {
    await db.attach("leaving.sqlite", "bare", BARE_KEY);
    // Detaches even after a failed copy, as the name `bare` would otherwise stay taken on this
    // connection. The export starts only after that.
    await copyOut(db).finally(() => db.detach("bare"));
    await device.database.exportTo("leaving.sqlite", path);
    requireOk(await device.backupFiles.uploadBackupFile(path, to, signal));
  });
  await device.database.remove("leaving.sqlite");
  await device.files.remove(path);
  return ms;
}

/**
 * A missing element gives undefined, which counts as not visible.
 */
const isVisible = (element: Element | null) => element?.checkVisibility() === true;

/** From the press on "Restore" until the chat list shows its first row. */
export async function restore(): Promise<number> {
  const page = document.querySelector('[data-testid="restoreBackup"]');
  const buttons = [...(page?.querySelectorAll("button") ?? [])];
  const button = buttons.find(({ textContent }) => textContent === "Restore");
  if (!button) throw new Error("There is nothing to press");
  // Only a row on the front screen counts, not one in a list that is mounted behind another.
  const row = '[data-route="messages"][data-position="front"] [data-testid^="chatRow_"]';
  return time(async () => {
    button.click();
    // Looks once a frame, so the time is rounded up to a frame: about 17 ms at 60 Hz.
    while (!isVisible(document.querySelector(row))) await new Promise(requestAnimationFrame);
  });
}

/** Downloads the file that `runBare` has left, and inserts its rows. */
export async function restoreBare(): Promise<number> {
  const { device, getDB, getBackupDir } = await app();
  const db = await getDB();
  const from = await place();
  const path = `${getBackupDir()}/bare.sqlite`;
  const { signal } = new AbortController();
  return withoutChangeLog(db, async () => {
    // Emptied before the clock starts, so that the insert meets no rows that are already there.
    for (const table of TABLES) await db.execute({ sql: `DELETE FROM main.${table}` });
    const ms = await time(async () => {
      requireOk(await device.backupFiles.downloadBackupFile(from, path, signal));
      await device.database.importFrom(path, "arriving.sqlite");
      await db.attach("arriving.sqlite", "bare", BARE_KEY);
      // One transaction covers both tables. SELECT * matches columns by position, not by name.
      await db.transaction(
        TABLES.map((table) => ({
          sql: `INSERT INTO main.${table} SELECT * FROM bare.${table}`,
        })),
      );
    });
    // The clock has stopped by now. The file is detached before it is removed.
    await db.detach("bare");
    await device.database.remove("arriving.sqlite");
    await device.files.remove(path);
    return ms;
  });
}
