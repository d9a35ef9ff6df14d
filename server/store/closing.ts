import { DAY, MINUTE } from "../time";
import type { Database } from "./database";

/** After closing its account, the app still tells its friends and clears its chats. */
const FAREWELL = 10 * MINUTE;

const ERASED_AT_ONCE = [
  ["secrets", "account"],
  ["mailedCodes", "account"],
  ["wrongAttempts", "account"],
  ["links", "owner"],
  ["linkVisits", "visitor"],
  ["groupCopies", "account"],
  ["callViews", "viewer"],
  ["takenBack", "account"],
  ["backups", "account"],
  ["backupObjects", "account"],
  ["objectSessions", "account"],
] as const;

/** What waits for the devices goes with them. */
const ERASED_AFTER_FAREWELL = [
  ["tokens", "account"],
  ["devices", "account"],
  ["contacts", "owner"],
] as const;

export function closeAccount(db: Database, number: string): void {
  const now = Date.now();
  db.transaction(() => {
    db.run(
      `UPDATE accounts SET state = 'closed', closedAt = ?, loginId = NULL, publicKey = '',
       profile = '{}', thumbBase64 = '' WHERE number = ?`,
      now,
      number,
    );
    db.run(
      "UPDATE tokens SET expiresAt = min(expiresAt, ?) WHERE account = ?",
      now + FAREWELL,
      number,
    );
    for (const [table, column] of ERASED_AT_ONCE) {
      db.run(`DELETE FROM ${table} WHERE ${column} = ?`, number);
    }
    db.run("DELETE FROM files WHERE owner = ? AND kind IN ('profilePicture', 'debugLog')", number);
    db.run(
      "DELETE FROM inbox WHERE inboxId IN (SELECT inboxId FROM devices WHERE account = ?)",
      number,
    );
  });
}

/** Of those that were closed before `lastTime`, nothing is left. A day more, since a clock may be put back. */
export function eraseClosedAccounts(db: Database, lastTime: number): void {
  for (const [table, column] of ERASED_AFTER_FAREWELL) {
    db.run(
      `DELETE FROM ${table} WHERE ${column} IN
       (SELECT number FROM accounts WHERE closedAt > ? AND closedAt < ?)`,
      ...[lastTime - DAY, Date.now() - FAREWELL],
    );
  }
}
