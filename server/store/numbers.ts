import { randomInt } from "node:crypto";
import { HOUR } from "../time";
import type { Database } from "./database";
import { forgetOldest } from "./forgetting";

const RESERVATION_LIFE = HOUR;

export function numberStore(db: Database) {
  /** Never with a leading zero, which would be lost wherever it is read as a number. */
  function findFree(): string {
    for (;;) {
      const number = String(randomInt(100_000_000, 1_000_000_000));
      const isTaken = db.has(
        `SELECT 1 FROM accounts WHERE number = ?1
         UNION ALL SELECT 1 FROM reservations WHERE number = ?1`,
        number,
      );
      if (!isTaken) return number;
    }
  }

  return {
    findFree,

    /** A device holds one reservation; a new one takes the place of the last. */
    reserve(udid: string): string {
      const number = findFree();
      const expiresAt = Date.now() + RESERVATION_LIFE;
      db.run("REPLACE INTO reservations VALUES (?, ?, ?)", number, udid, expiresAt);
      return number;
    },

    isReserved: (number: string, udid: string) =>
      db.has(
        "SELECT 1 FROM reservations WHERE number = ? AND udid = ? AND expiresAt > ?",
        number,
        udid,
        Date.now(),
      ),

    release(number: string, udid: string): void {
      db.run("DELETE FROM reservations WHERE number = ? AND udid = ?", number, udid);
    },

    forgetOld(): void {
      forgetOldest(db, "reservations", "expiresAt", Date.now());
    },
  };
}
