import { z } from "zod";
import { DAY, MINUTE } from "../time";
import type { Database } from "./database";
import { FORGOTTEN_AT_ONCE } from "./forgetting";
import { LONGEST_TOKEN_LIFE } from "./tokens";

/** After closing its account, the app still tells its friends and clears its chats. */
const FAREWELL = 10 * MINUTE;

const ERASED_AT_ONCE = [
  ["secrets", "account"],
  ["mailedCodes", "account"],
  ["wrongAttempts", "account"],
  ["links", "owner"],
  ["linkVisits", "visitor"],
  ["callViews", "viewer"],
  ["backups", "account"],
  ["goneBackups", "account"],
  ["objectSessions", "account"],
] as const;

/**
 * What waits for its devices goes with their boxes. One that was unlinked keeps its tokens and the sign-out that waits
 * there, by which it still learns of that.
 */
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
      `UPDATE tokens SET expiresAt = min(expiresAt, ?1) WHERE account = ?2
       AND udid NOT IN (SELECT udid FROM devices WHERE account = ?2 AND role = 'replaced')`,
      now + FAREWELL,
      number,
    );
    db.put("farewellsOwed", { account: number });
    for (const [table, column] of ERASED_AT_ONCE) {
      db.run(`DELETE FROM ${table} WHERE ${column} = ?`, number);
    }
    // A phone's logs name its chats, so they go. What the account has reported as abuse stays.
    db.run("DELETE FROM reports WHERE kind = 'clientLog' AND account = ?", number);
    db.run("DELETE FROM files WHERE owner = ? AND kind IN ('profilePicture', 'debugLog')", number);
  });
}

const owingRow = z.object({ account: z.string() });
const closedRow = z.object({ closedAt: z.number() });

/** Closed accounts of which their friends and groups haven't all heard yet. */
export const farewellStore = (db: Database) => ({
  owed: () => db.all(owingRow, "SELECT account FROM farewellsOwed").map(({ account }) => account),

  /** When the account was closed; null if it owes nothing. */
  owedSince: (account: string) =>
    db.get(
      closedRow,
      "SELECT closedAt FROM farewellsOwed JOIN accounts ON number = account WHERE account = ?",
      account,
    )?.closedAt ?? null,

  settle(account: string): void {
    db.run("DELETE FROM farewellsOwed WHERE account = ?", account);
  },
});

/**
 * A device goes with its last token, and what waits for it goes too. One that was taken from its owner may be signed
 * out already: for as long as a token lasts, it hears that it is to erase its chats. So of accounts that were closed
 * long before `lastTime` nothing is left. A day more, since a clock may be put back.
 */
export function eraseClosedAccounts(db: Database, lastTime: number): void {
  const closed = "IN (SELECT number FROM accounts WHERE closedAt > ? AND closedAt < ?)";
  const from = lastTime - LONGEST_TOKEN_LIFE - DAY;
  const span = [from, Date.now() - FAREWELL];
  db.run(
    `DELETE FROM contacts WHERE rowid IN (
       SELECT rowid FROM contacts WHERE owner ${closed} LIMIT ${FORGOTTEN_AT_ONCE})`,
    ...span,
  );
  db.run(
    `DELETE FROM takenBack WHERE (account, chatId, created) IN (
       SELECT account, chatId, created FROM takenBack WHERE account ${closed} LIMIT ${FORGOTTEN_AT_ONCE})`,
    ...span,
  );
  db.run(
    `DELETE FROM devices WHERE account ${closed} AND role <> 'emptied' AND NOT EXISTS
     (SELECT 1 FROM tokens WHERE account = devices.account AND udid = devices.udid)
     AND (role <> 'replaced' OR account ${closed})`,
    ...[...span, from, Date.now() - LONGEST_TOKEN_LIFE],
  );
}
