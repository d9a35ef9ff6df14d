import { delay } from "@/core/async/deadline";
import { tolerate, writeLogToFile } from "@/core/debugLog";
import { prefs } from "@/core/prefs";
import { removePrefsOfHistories } from "@/core/prefs/owners";
import { type DatabaseConnection, device } from "@/device";
import { DatabaseOpenError } from "@/device/errors";
import { replaceWithBackup } from "./copies";
import { ALL_COPIES, anyHoldsDatabase, DATABASE_FILE, holdsDatabase, keyFor } from "./files";
import { getAndUpdateDBPassword } from "./password";

const RETRIES = 5;
const RETRY_STEP_MS = 300;

/** The engine has already waited for the other tab; trying again would only delay the notice. */
function isHeldElsewhere(error: unknown): boolean {
  return error instanceof DatabaseOpenError && error.reason === "another-tab";
}

async function rawKey(): Promise<string> {
  return keyFor(await getAndUpdateDBPassword());
}

/** The file was lost, and a copy or an empty database takes its place. */
async function restore(): Promise<DatabaseConnection> {
  const size = await device.database.size(DATABASE_FILE);
  writeLogToFile(
    size === undefined
      ? "DB file missing — restoring from backup"
      : `DB file exists but is too small (${size} bytes) — treating as corrupted`,
  );
  // First: the app may be killed, or find no room for the rest of the start.
  await tolerate("Noting a lost database", prefs.DB_REPLACED.save(true));
  return replaceWithBackup(await rawKey());
}

async function attempt(): Promise<DatabaseConnection> {
  // Lost files are looked for first, because the engine would quietly make an empty one in their place.
  const [isThere, key] = await Promise.all([holdsDatabase(DATABASE_FILE), rawKey()]);
  if (!isThere) {
    await tolerate("Forgetting which chats were here", removePrefsOfHistories());
    if (await anyHoldsDatabase(ALL_COPIES)) return restore();
  }
  return device.database.open(DATABASE_FILE, key);
}

async function afterLastAttempt(error: unknown): Promise<DatabaseConnection> {
  if (!(await holdsDatabase(DATABASE_FILE))) return restore();
  const size = await device.database.size(DATABASE_FILE);
  writeLogToFile(
    `DB open failed but file is valid (${size} bytes) — likely wrong password, not restoring`,
  );
  throw error;
}

/** A file that could hold data is never replaced, however often it fails to open. */
export async function openDatabaseFile(): Promise<DatabaseConnection> {
  for (let retry = 1; ; retry++) {
    try {
      return await attempt();
    } catch (error) {
      if (isHeldElsewhere(error)) throw error;
      if (retry > RETRIES) return afterLastAttempt(error);
      writeLogToFile(`DB open retry ${retry}/${RETRIES}: ${error}`);
      await delay(RETRY_STEP_MS * retry);
    }
  }
}
