/** Brings back an account's older backup, which lies in a storage of its own under a password. */

import { logFailure } from "@/core/debugLog";
import { resolveMediaPath } from "@/core/media/mediaPaths";
import { getAccurateTime } from "@/core/time/clock";
import { dbService } from "@/db";
import { device } from "@/device";
import { DatabaseOpenError, isDiskFull } from "@/device/errors";
import { isLineFailure } from "@/device/transfer/types";
import { agreeFriendKeys } from "@/messaging/keys/rotation";
import { renewMediaSessionIfDue } from "@/messaging/media/session";
import { addresses } from "@/services/links/addresses";
import { nativeHelper } from "@/transport";
import { passwordDigest } from "@/wire/digest";
import { ExpectedError, isExpected } from "@/wire/expected";
import { mediaPathsOf } from "@/wire/records/message";
import { sizeAt } from "../files";
import { refreshChats } from "../restore/chats";
import {
  BackupDatabaseReader,
  databasePath,
  discardDatabase,
  discardLeftDatabases,
} from "./reader";

export type OlderRestore =
  /** `missing` files could not be fetched. */
  | { outcome: "done"; missing: number }
  | { outcome: "busy" | "wrong-password" | "no-space" | "failed" };

function addressOf(quon: string, path: string): string {
  const steps = ["backups", quon, ...path.split("/")].map(encodeURIComponent);
  return `${addresses.olderBackups}/${steps.join("/")}`;
}

async function isStored(quon: string, path: string): Promise<boolean> {
  return (await nativeHelper.checkS3BackupFileExists(addressOf(quon, path))).exists;
}

/** Without the address of a storage there is no older backup. */
export async function hasOlderBackup(quon: string): Promise<boolean> {
  return addresses.olderBackups !== "" && isStored(quon, `${quon}_Yarvo.txt`);
}

const following = () => ({ signal: new AbortController().signal, onProgress() {} });

async function importRows(quon: string): Promise<void> {
  const { getAllFriendsOfQuon, getAllMessagesOfQuon, getAllChatsOfQuon } = BackupDatabaseReader;
  for (const row of await getAllFriendsOfQuon(quon)) await dbService.addBackupFriend(row);
  // The friends' stored secrets were agreed with a key that the account had then.
  await agreeFriendKeys(quon);
  for (const row of await getAllMessagesOfQuon(quon)) await dbService.addBackupMessage(row);
  for (const row of await getAllChatsOfQuon(quon)) await dbService.addBackupConversation(row);
  await refreshChats(quon);
}

/** The file takes its place once it is whole. */
async function fetchMediaFile(quon: string, path: string, to: string, key: string): Promise<void> {
  const name = path.replace(/\.[^/.]+$/, "");
  const container = `${databasePath("")}${getAccurateTime()}.media`;
  const { signal, onProgress } = following();
  try {
    await device.transfers.downloadFile(
      { url: addressOf(quon, name), to: container },
      { signal, onProgress },
    );
    await device.backupFiles.decryptBackupMediaFile({ key, from: container, to }, signal);
  } finally {
    await device.files.remove(container);
  }
}

/**
 * Then the line counts as dead: each file has been tried for a while by then, and there may be
 * thousands.
 */
const LINE_FAILURES_IN_A_ROW = 3;

/** Resolves with how many files could not be had. A damaged file doesn't stop the others. */
async function fetchMedia(quon: string, key: string): Promise<number> {
  if (!(await isStored(quon, "Yarvo/yarvo_uploaded_files.json"))) return 0;
  const paths = (await BackupDatabaseReader.getAllMediaOfQuon(quon)).flatMap(mediaPathsOf);
  let missing = 0;
  let lineFailures = 0;
  for (const path of new Set(paths)) {
    const to = resolveMediaPath(path);
    if (!to || (await device.files.exists(to))) continue;
    if (lineFailures === LINE_FAILURES_IN_A_ROW) {
      missing += 1;
      continue;
    }
    await renewMediaSessionIfDue();
    try {
      await fetchMediaFile(quon, path, to, key);
      lineFailures = 0;
    } catch (error) {
      if (isDiskFull(error) || !isExpected(error)) throw error;
      missing += 1;
      lineFailures = isLineFailure(error) ? lineFailures + 1 : 0;
    }
  }
  return missing;
}

async function restore(quon: string, password: string): Promise<OlderRestore> {
  const key = await passwordDigest(quon, password);
  const fileName = `${getAccurateTime()}.sqlite`;
  const download = { url: addressOf(quon, `${quon}_backup`), to: databasePath(fileName) };
  try {
    await device.transfers.downloadFile(download, following());
    // The engine takes an empty file for a new database, which any password opens.
    if ((await sizeAt(download.to)) === 0) throw new ExpectedError("It is empty");
    await BackupDatabaseReader.initDb(key, fileName);
    await importRows(quon);
    return { outcome: "done", missing: await fetchMedia(quon, key) };
  } finally {
    await BackupDatabaseReader.closeDatabase();
    await discardDatabase(fileName);
  }
}

function failureOf(error: unknown): OlderRestore {
  logFailure("Restoring an older backup", error);
  if (isDiskFull(error)) return { outcome: "no-space" };
  const isLocked = error instanceof DatabaseOpenError && error.reason === "unreadable";
  return { outcome: isLocked ? "wrong-password" : "failed" };
}

let isRunning = false;

/** At each start, and whenever the app comes back. */
export async function tidyUpOlderRestore(): Promise<void> {
  if (!isRunning) await discardLeftDatabases();
}

/** Never rejects. It can be repeated: nothing is doubled, and files that were missing are tried again. */
export async function restoreBackup(quon: string, password: string): Promise<OlderRestore> {
  if (isRunning) return { outcome: "busy" };
  isRunning = true;
  const letSleep = device.screen.keepAwake();
  try {
    return await restore(quon, password);
  } catch (error) {
    return failureOf(error);
  } finally {
    letSleep();
    isRunning = false;
  }
}
