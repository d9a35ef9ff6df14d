import { z } from "zod";
import type { Database } from "./database";

/** What even an empty file is taken to cost, with its row and its block. The database's triggers count so too. */
export const LEAST_SIZE = 8 * 1024;

/** The tables of files. */
export type Shelf = "files" | "backupObjects";

const sumRow = z.object({ bytes: z.number() });

/** How much is kept on a shelf. */
export function storageUse(db: Database, shelf: Shelf) {
  const read = (sql: string, ...values: string[]) => db.get(sumRow, sql, ...values)?.bytes ?? 0;
  return {
    bytesOf: (account: string) =>
      read("SELECT bytes FROM storageUse WHERE shelf = ? AND account = ?", shelf, account),
    bytesInAll: () => read("SELECT bytes FROM shelfUse WHERE shelf = ?", shelf),
  };
}
