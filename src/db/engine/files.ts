/** The names of the database's file and of its copies, and their key. */
import { device } from "@/device";

export const DATABASE_FILE = "Yarvo.sqlite";
export const SINGLE_COPY = "Yarvo_backup.sqlite";
export const SLOT_COUNT = 4;

/** One page. Anything smaller can't be a database, so replacing it loses nothing. */
const SMALLEST_DATABASE_BYTES = 4096;

export function getBackupSlotPath(slot: number): string {
  return `Yarvo_backup_${slot + 1}.sqlite`;
}

export const ALL_COPIES: readonly string[] = [
  ...Array.from({ length: SLOT_COUNT }, (_, slot) => getBackupSlotPath(slot)),
  SINGLE_COPY,
];

export async function holdsDatabase(name: string): Promise<boolean> {
  return ((await device.database.size(name)) ?? 0) >= SMALLEST_DATABASE_BYTES;
}

export async function anyHoldsDatabase(names: readonly string[]): Promise<boolean> {
  for (const name of names) if (await holdsDatabase(name)) return true;
  return false;
}

let lastKey: { password: string; key: Promise<string> } | undefined;

/** The boot script has it made first. The app's own open, on a busy page, then needn't wait for it again. */
export function keyFor(password: string): Promise<string> {
  if (lastKey?.password !== password) {
    lastKey = { password, key: device.ciphers.createHash(password) };
  }
  return lastKey.key;
}
