/** Moves databases between the engine's storage and the app's own files, a piece at a time. */
import { DatabaseOpenError } from "../errors";
import type { PassingDatabase } from "../types";
import type { Connection } from "./connection";
import { requireRawKey } from "./openKeyed";
import type { Shelf } from "./shelf";

export const PASSING: readonly PassingDatabase[] = [
  "leaving.sqlite",
  "arriving.sqlite",
  "older.sqlite",
];

/** Short enough that a tap on "send" isn't kept waiting. */
const EXPORT_BYTES = 2 * 1024 * 1024;
/** Each piece costs a flush, and whoever restores waits for all of them. */
const IMPORT_BYTES = 8 * 1024 * 1024;

/** The app's own files, as far as databases pass through them. */
export interface PlainFiles {
  /** Fewer bytes only at the end of the file. */
  read(path: string, at: number, length: number): Promise<Uint8Array<ArrayBuffer>>;
  /** At 0 it starts the file anew. */
  write(path: string, at: number, bytes: Uint8Array<ArrayBuffer>): Promise<void>;
}

export function attach(connection: Connection, file: string, schema: string, key: string): void {
  requireRawKey(key);
  if (!/^[a-z]+$/.test(schema)) throw new DatabaseOpenError("storage", "A schema is a plain word.");
  // As values, or an error could quote the key.
  connection.execute({ sql: `ATTACH DATABASE ? AS ${schema} KEY ?`, params: [file, `raw:${key}`] });
  try {
    const pragma = (text: string) =>
      connection.execute({ sql: `PRAGMA ${schema}.${text}` }).values[0];
    if (pragma("journal_mode") === "wal") return;
    // A rollback journal and page encryption don't survive a kill together; this file needs neither.
    pragma("journal_mode=OFF");
    pragma("synchronous=OFF");
  } catch (error) {
    connection.execute({ sql: `DETACH DATABASE ${schema}` });
    throw error;
  }
}

/** Answers with where the next piece begins. */
export async function exportPiece(
  shelf: Shelf,
  files: PlainFiles,
  { name, path, at }: { name: string; path: string; at: number },
): Promise<number | undefined> {
  const piece = shelf.read(name, at, EXPORT_BYTES);
  await files.write(path, at, piece);
  return piece.length === EXPORT_BYTES ? at + EXPORT_BYTES : undefined;
}

export async function importPiece(
  shelf: Shelf,
  files: PlainFiles,
  { name, path, at }: { name: string; path: string; at: number },
): Promise<number | undefined> {
  if (at === 0) shelf.remove(name);
  const piece = await files.read(path, at, IMPORT_BYTES);
  shelf.write(name, at, piece);
  return piece.length === IMPORT_BYTES ? at + IMPORT_BYTES : undefined;
}
