import { z } from "zod";
import type { Database } from "./database";

/** What even an empty file is taken to cost, with its row and its block. The database's triggers count so too. */
export const LEAST_SIZE = 8 * 1024;

/** The tables of files. */
export type Shelf = "files" | "backupObjects";

const sumRow = z.object({ bytes: z.number() });
const SUM = "SELECT total(bytes) AS bytes FROM storageUse WHERE shelf = ?";

/** How much is kept on a shelf. */
export function storageUse(db: Database, shelf: Shelf) {
  return {
    bytesOf: (account: string) =>
      db.get(sumRow, `${SUM} AND account = ?`, shelf, account)?.bytes ?? 0,
    bytesInAll: () => db.get(sumRow, SUM, shelf)?.bytes ?? 0,
  };
}
