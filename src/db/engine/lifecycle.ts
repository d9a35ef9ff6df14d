import { logFailure } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { recallAssured } from "@/core/prefs/assured";
import { getAccurateTime } from "@/core/time/clock";
import { device } from "@/device";
import { enumeration, isMemberOf } from "@/wire/enumeration";
import { clearVariables } from "./account";
import { getDB, whileClosed } from "./connection";
import { copyDbFile, copyWhenIdle, discardCopies } from "./copies";
import { write } from "./execute";
import { DATABASE_FILE } from "./files";
import { keptSettings } from "./kept";

export const DBJOURNALMODES = enumeration("DELETE", "TRUNCATE", "PERSIST", "MEMORY", "WAL", "OFF");

/** Resolves once the database is open and up to date; rejects with the reason when it isn't. */
export async function initDb(): Promise<void> {
  if (!prefs.first_install.isStored()) prefs.first_install.set(String(getAccurateTime()));
  await getDB();
  await recallAssured(keptSettings);
}

/** Writes the single copy; a failure is only logged. */
export async function proceedDatabaseBackup(): Promise<void> {
  try {
    await copyDbFile(await getDB());
  } catch (error) {
    logFailure("Copying the database", error);
  }
}

export function backupDatabase(): void {
  copyWhenIdle(proceedDatabaseBackup);
}

export async function getSelectedDbMode(): Promise<string> {
  const { rows } = await write<{ journal_mode: string }>("PRAGMA journal_mode");
  return rows[0]?.journal_mode.toUpperCase() ?? "";
}

/**
 * Resolves with the mode in force, which stays the write-ahead log whatever is asked for: with page
 * encryption, a kill in the middle of a write destroys the file under the other modes.
 */
export async function setDbJournalMode(mode: string): Promise<string> {
  if (!isMemberOf(DBJOURNALMODES, mode)) throw new Error("There is no such journal mode");
  return getSelectedDbMode();
}

/** Removes the file and its copies. Call it before the key goes, or the file never opens again. */
export function deleteDatabase(): Promise<void> {
  return whileClosed(async () => {
    clearVariables();
    await discardCopies();
    await device.database.remove(DATABASE_FILE);
  });
}
