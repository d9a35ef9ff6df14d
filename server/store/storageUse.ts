import { hash } from "node:crypto";
import { z } from "zod";
import type { Database } from "./database";

/**
 * What even an empty file is taken to cost, with its row, its block and its place: file systems have one in each 16 kB or
 * so. The database's triggers count so too.
 */
export const LEAST_SIZE = 16 * 1024;

/** The tables of files. */
export type Shelf = "files" | "backupObjects";

const NAME_LENGTH = 16;

/** The database keeps no addresses. */
export const nameOfNetwork = (network: string) => hash("sha256", network).slice(0, NAME_LENGTH);

const sumRow = z.object({ bytes: z.number() });

/** How much is kept on a shelf. */
export function storageUse(db: Database, shelf: Shelf) {
  const read = (sql: string, ...values: string[]) => db.get(sumRow, sql, ...values)?.bytes ?? 0;
  return {
    bytesOf: (account: string) =>
      read("SELECT bytes FROM storageUse WHERE shelf = ? AND account = ?", shelf, account),
    /** What the accounts have that last uploaded from there. `account` is one of them from now on. */
    bytesFrom(network: string, account: string): number {
      const name = nameOfNetwork(network);
      const isNoted = "SELECT 1 FROM uploadNetworks WHERE account = ? AND network = ?";
      if (!db.has(isNoted, account, name)) {
        db.transaction(() => {
          db.run("DELETE FROM uploadNetworks WHERE account = ?", account);
          db.run("INSERT INTO uploadNetworks VALUES (?, ?)", account, name);
        });
      }
      return read("SELECT bytes FROM networkUse WHERE shelf = ? AND network = ?", shelf, name);
    },
    bytesInAll: () => read("SELECT bytes FROM shelfUse WHERE shelf = ?", shelf),
  };
}
