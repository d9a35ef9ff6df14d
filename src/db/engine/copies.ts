import { createKeyedQueue } from "@/core/async/serial";
import { inBackground, logFailure } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { MEGABYTE } from "@/core/helpers/files";
import { prefs } from "@/core/prefs";
import { getAccurateTime } from "@/core/time/clock";
import { whenIdle } from "@/core/time/idle";
import { type DatabaseConnection, device } from "@/device";
import { DatabaseOpenError, isDiskFull } from "@/device/errors";
import {
  ALL_COPIES,
  DATABASE_FILE,
  getBackupSlotPath,
  holdsDatabase,
  SINGLE_COPY,
  SLOT_COUNT,
} from "./files";

const { DB_BACKUP_FAILED_TIME, DB_BACKUP_SLOT, LAST_DB_BACKUP_TIME, STICKERS_UPDATE_DATE } = prefs;
const MINUTE_MS = 60_000;
/** What a copy has to leave for photos, settings and the like. For messages the copies make way. */
const SPARE_BYTES = 20 * MEGABYTE;

const queue = createKeyedQueue();
const inTurn = <Result>(task: () => Promise<Result>) => queue("copies", task);

function lastSlot(): number | undefined {
  const slot = DB_BACKUP_SLOT.get();
  return slot >= 0 ? slot % SLOT_COUNT : undefined;
}

function isCopyDue(): boolean {
  // Where there was no room, the next try is as far off as the next copy: every statement waits for it.
  const last = Math.max(LAST_DB_BACKUP_TIME.get(), DB_BACKUP_FAILED_TIME.get());
  const age = getAccurateTime() - last;
  // A negative age means that the last copy was made by a clock that has been set back since.
  return age < 0 || age > globalState.dbBackupTimeInMinutes * MINUTE_MS;
}

let cancelWaitingCopy: (() => void) | undefined;

export function dropWaitingCopy(): void {
  cancelWaitingCopy?.();
  cancelWaitingCopy = undefined;
}

/** Makes a copy if one is due. Every statement waits while a copy is written: seconds, with years of messages. */
export function copyWhenIdle(copy: () => Promise<void>): void {
  if (!isCopyDue()) return;
  cancelWaitingCopy ??= whenIdle(() => {
    cancelWaitingCopy = undefined;
    if (isCopyDue()) inBackground("Copying the database", copy());
  });
}

/** The rotating copies from newest to oldest, then the single one. */
function restoreOrder(): string[] {
  const newest = lastSlot() ?? 0;
  const rotating = Array.from({ length: SLOT_COUNT }, (_, age) =>
    getBackupSlotPath((newest - age + SLOT_COUNT) % SLOT_COUNT),
  );
  return [...rotating, SINGLE_COPY];
}

/** The copies in the order in which they make way on a full disk. */
export const copiesToGiveUp = (): string[] => restoreOrder().reverse();

/** Keeps only the copy that a restore would take. False if there was no other. */
async function removeOlderCopies(): Promise<boolean> {
  const held: string[] = [];
  for (const name of restoreOrder()) if (await holdsDatabase(name)) held.push(name);
  const older = held.slice(1);
  for (const name of older) await device.database.remove(name);
  return older.length > 0;
}

async function copyWhereRoom(connection: DatabaseConnection, name: string): Promise<void> {
  try {
    await connection.copyTo(name, SPARE_BYTES);
  } catch (error) {
    if (!isDiskFull(error) || !(await removeOlderCopies())) throw error;
    await connection.copyTo(name, SPARE_BYTES);
  }
}

async function writeCopy(connection: DatabaseConnection, name: string): Promise<void> {
  try {
    await copyWhereRoom(connection, name);
  } catch (error) {
    if (isDiskFull(error)) DB_BACKUP_FAILED_TIME.set(getAccurateTime());
    throw error;
  }
  LAST_DB_BACKUP_TIME.set(getAccurateTime());
  DB_BACKUP_FAILED_TIME.remove();
}

export function copyDbFile(connection: DatabaseConnection): Promise<void> {
  return inTurn(() => writeCopy(connection, SINGLE_COPY));
}

export function writeRotatingCopy(connection: DatabaseConnection): Promise<void> {
  return inTurn(async () => {
    const slot = ((lastSlot() ?? -1) + 1) % SLOT_COUNT;
    await writeCopy(connection, getBackupSlotPath(slot));
    DB_BACKUP_SLOT.set(slot);
  });
}

async function removeCopies(): Promise<void> {
  for (const name of ALL_COPIES) await device.database.remove(name);
  LAST_DB_BACKUP_TIME.remove();
  DB_BACKUP_FAILED_TIME.remove();
  DB_BACKUP_SLOT.remove();
}

/** For what has to have room. The newest copy goes last. False if there was none. */
export function giveUpCopy(): Promise<boolean> {
  return inTurn(async () => {
    for (const name of copiesToGiveUp()) {
      if (!(await holdsDatabase(name))) continue;
      await device.database.remove(name);
      return true;
    }
    return false;
  });
}

/** Erased data must not live on in a copy. A fresh one is due at once. */
export function discardCopies(): Promise<void> {
  return inTurn(removeCopies);
}

/** Discards the copies, unless even the newest is too old to hold what was written at `time`. */
export function discardCopiesMadeSince(time: number): Promise<void> {
  return inTurn(async () => {
    const last = LAST_DB_BACKUP_TIME.get();
    if (last > 0 && last >= time) await removeCopies();
  });
}

/** Opens the first sound copy in place of the database, or an empty database when none is. */
export async function replaceWithBackup(key: string): Promise<DatabaseConnection> {
  // The database that takes its place holds an older sticker catalogue, or none, so the catalogue
  // is to be fetched anew.
  STICKERS_UPDATE_DATE.remove();
  let storageFailure: unknown;
  for (const name of restoreOrder()) {
    if (!(await holdsDatabase(name))) continue;
    try {
      await device.database.copy(name, DATABASE_FILE);
      return await device.database.open(DATABASE_FILE, key);
    } catch (error) {
      logFailure(`Restoring ${name}`, error);
      const isDamaged = error instanceof DatabaseOpenError && error.reason === "unreadable";
      if (!isDamaged) storageFailure = error;
    }
  }
  await device.database.remove(DATABASE_FILE);
  // A copy that only lacked space may be sound: starting empty now would bury it.
  if (storageFailure) throw storageFailure;
  return device.database.open(DATABASE_FILE, key);
}
