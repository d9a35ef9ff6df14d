import { inBackground } from "@/core/debugLog";
import { backupEngine } from "@/core/engines/backup";
import { globalState } from "@/core/globalState";
import { prefs, setItemsInSharedKeyChain } from "@/core/prefs";
import { ExpectedError } from "@/wire/expected";
import { deleteCurrentUser, getCurrentUser, setCurrentUser } from "./currentUser";
import {
  deleteAllSettings,
  deleteSettingByName,
  getSettingByName,
  setSettingByName,
} from "./settings";

/** The three copies of the number beside the table's. Whether a log is kept is each account's choice. */
function publish(userNumber: string | null): void {
  globalState.currentUser = userNumber;
  globalState.currentUserDebugLogsEnabled = prefs.enableDebugLogs.of(userNumber ?? "").get();
  prefs.currentUser.set(userNumber ?? "");
  inBackground(
    "Sharing the user number",
    setItemsInSharedKeyChain("currentUser", userNumber ?? ""),
  );
}

/** Restores the signed-in account from the table; rejects when nobody is signed in. */
async function getCurrentUserNumber(): Promise<void> {
  const before = globalState.currentUser;
  const userNumber = await getCurrentUser();
  // A sign-out or a switch during the read is newer than what was read. A full phone may have kept an earlier sign-out
  // from the preference, which would bring the account back.
  const isNews = userNumber !== null && globalState.currentUser === before;
  if (isNews) publish(userNumber || null);
  if (!userNumber) throw new ExpectedError("Nobody is signed in");
}

/** In force at once; resolves when it is stored. */
async function setCurrentUserNumber(userNumber: string): Promise<void> {
  publish(userNumber);
  await setCurrentUser(userNumber);
}

/** In force at once; resolves when it is stored. */
async function clearCurrentUserNumber(): Promise<void> {
  const userNumber = globalState.currentUser || prefs.currentUser.get();
  const stopped = userNumber && backupEngine.ifLoaded()?.stopBackupMediaQueue(userNumber);
  if (stopped) inBackground("Stopping the backup uploads", stopped);
  publish(null);
  // A start goes by the table. The preference may find no room where the database still has some.
  await deleteCurrentUser();
}

async function setDBStorage<Value>(name: string, value: Value): Promise<Value> {
  await setSettingByName(name, value);
  return value;
}

/** Rejects unless the value is there and truthy. `dbService.getSettingByName` gives null instead. */
async function getDBStorage(name: string): Promise<unknown> {
  const value = await getSettingByName(name);
  if (!value) throw new ExpectedError(`Nothing is stored under ${name}`);
  return value;
}

async function deleteDBStorage(name: string): Promise<void> {
  await deleteSettingByName(name);
}

async function deleteAllDBStorage(): Promise<void> {
  await deleteAllSettings();
}

/** Keeps the number of the signed-in account in step everywhere, and holds named values. */
export const dbStorage = {
  getCurrentUserNumber,
  setCurrentUserNumber,
  clearCurrentUserNumber,
  setDBStorage,
  getDBStorage,
  deleteDBStorage,
  deleteAllDBStorage,
};
