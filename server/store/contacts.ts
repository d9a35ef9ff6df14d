import { z } from "zod";
import { type Database, flagColumn } from "./database";

const contactRow = z.object({
  owner: z.string(),
  other: z.string(),
  name: z.string(),
  isFriend: flagColumn,
  isBlocked: flagColumn,
  onScreenshotList: flagColumn,
  blockUponScreenshot: flagColumn,
  friendSince: z.number(),
  unblockedAt: z.number(),
  /** When the owner last ended the friendship; 0 if the other one did. */
  removedAt: z.number(),
});

/** How `owner` stands towards `other`. The opposite direction is a row of its own. */
export type Contact = z.infer<typeof contactRow>;

type ScreenshotList = "onScreenshotList" | "blockUponScreenshot";

const STRANGER = {
  name: "",
  isFriend: false,
  isBlocked: false,
  onScreenshotList: false,
  blockUponScreenshot: false,
  friendSince: 0,
  unblockedAt: 0,
  removedAt: 0,
};

const IS_KEPT = "owner = ? AND (isFriend OR isBlocked OR onScreenshotList OR blockUponScreenshot)";

/** A former contact goes by the number, in threes, as on the owner's phone. */
const UNFRIEND = `UPDATE contacts
  SET isFriend = 0, removedAt = ?2,
    name = substr(other, 1, 3) || ' ' || substr(other, 4, 3) || ' ' || substr(other, 7)
  WHERE owner = ?1 AND isFriend = 1`;

export function contactStore(db: Database) {
  const where = (condition: string) => (number: string) =>
    db.all(contactRow, `SELECT * FROM contacts WHERE ${condition} ORDER BY rowid`, number);

  /** Reads the numbers alone: with thousands of contacts, each further column costs as much as finding the row. */
  const numbersWhere =
    (column: "owner" | "other", condition: string) =>
    (...values: (string | number)[]) =>
      db
        .all(
          z.object({ found: z.string() }),
          `SELECT ${column} AS found FROM contacts WHERE ${condition} ORDER BY rowid`,
          ...values,
        )
        .map(({ found }) => found);

  const between = db.remember(
    ["contacts"],
    (owner: string, other: string): Contact =>
      db.get(contactRow, "SELECT * FROM contacts WHERE owner = ? AND other = ?", owner, other) ?? {
        ...STRANGER,
        owner,
        other,
      },
  );

  /** Does nothing for numbers that no account has. */
  function mark(owner: string, others: string[], column: "isBlocked" | ScreenshotList): void {
    db.run(
      `INSERT INTO contacts (owner, other, ${column}) SELECT ?, number, 1 FROM accounts
       WHERE number IN (SELECT value FROM json_each(?)) ON CONFLICT DO UPDATE SET ${column} = 1`,
      ...[owner, JSON.stringify(others)],
    );
  }

  return {
    between,
    friendNumbersOf: numbersWhere("other", "owner = ? AND isFriend"),
    friendNumbersSince: numbersWhere("other", "owner = ? AND isFriend AND friendSince >= ?"),
    /** How many friends the owner has besides `other`. */
    friendsBeside: (owner: string, other: string) =>
      db.get(
        z.object({ amount: z.number() }),
        "SELECT count(*) AS amount FROM contacts WHERE owner = ? AND isFriend AND other <> ?",
        ...[owner, other],
      )?.amount ?? 0,

    /** Under which names the owner has others than `other`. */
    namesBeside: (owner: string, other: string) =>
      db
        .all(
          z.object({ name: z.string() }),
          "SELECT name FROM contacts WHERE owner = ? AND isFriend AND other <> ?",
          ...[owner, other],
        )
        .map(({ name }) => name),

    whoAdded: numbersWhere("owner", "other = ? AND isFriend"),
    blockedBy: where("owner = ? AND isBlocked"),

    /** Those of `owners` who have blocked the other, in one reading: a group has hundreds of members. */
    blockingAmong: (owners: readonly string[], other: string): ReadonlySet<string> =>
      new Set(
        db
          .all(
            z.object({ owner: z.string() }),
            `SELECT owner FROM json_each(?) CROSS JOIN contacts ON owner = value AND other = ?
             WHERE isBlocked`,
            ...[JSON.stringify(owners), other],
          )
          .map(({ owner }) => owner),
      ),

    /** Everybody of whom the owner keeps something: friends, the blocked, and those on a list. */
    keptBy: where(IS_KEPT),
    keptNumbersOf: numbersWhere("other", IS_KEPT),

    /** Everybody of whom the owner keeps something or ever has. */
    everKeptBy: where("owner = ?"),

    /** Whether one of the two has ever added or blocked the other. */
    haveMet: (one: string, other: string) =>
      db.has(
        "SELECT 1 FROM contacts WHERE (owner = ?1 AND other = ?2) OR (owner = ?2 AND other = ?1)",
        one,
        other,
      ),

    /** Everybody whom the account has met in that way. */
    metBy: (number: string) =>
      db
        .all(
          z.object({ other: z.string() }),
          "SELECT other FROM contacts WHERE owner = ?1 UNION SELECT owner FROM contacts WHERE other = ?1",
          number,
        )
        .map(({ other }) => other),

    isBlockedEitherWay: (one: string, other: string) =>
      between(one, other).isBlocked || between(other, one).isBlocked,

    /** Adds the friend, or renames one who is there. */
    befriend(owner: string, other: string, name: string): void {
      db.run(
        `INSERT INTO contacts (owner, other, name, isFriend, friendSince) VALUES (?, ?, ?, 1, ?)
         ON CONFLICT DO UPDATE SET name = excluded.name, isFriend = 1,
           friendSince = iif(isFriend, friendSince, excluded.friendSince)`,
        ...[owner, other, name, Date.now()],
      );
    },

    /**
     * Ends the friendship. With `since` the owner did so then, and may have added the other again. If the other one has
     * ended it already, it still counts as removed by the owner, whose links let him in no more.
     */
    unfriend(owner: string, other: string, since?: number): void {
      const removedAt = since ?? Date.now();
      db.run(
        `${UNFRIEND} AND other = ?3 AND friendSince <= ?4`,
        ...[owner, removedAt, other, since ?? Number.MAX_SAFE_INTEGER],
      );
      db.run(
        `UPDATE contacts SET removedAt = max(removedAt, ?2)
         WHERE owner = ?1 AND other = ?3 AND NOT isFriend`,
        ...[owner, removedAt, other],
      );
    },

    /** The other one has ended the friendship at `upTo`, and either may have added the other since. */
    unfriendInTurn(owner: string, other: string, upTo: number): void {
      db.run(
        `${UNFRIEND} AND other = ?3 AND friendSince <= ?4 AND NOT EXISTS (
           SELECT 1 FROM contacts WHERE owner = ?3 AND other = ?1 AND isFriend AND friendSince > ?4)`,
        ...[owner, 0, other, upTo],
      );
    },

    unfriendAll(owner: string): void {
      db.run(UNFRIEND, owner, Date.now());
    },

    block: (owner: string, other: string) => mark(owner, [other], "isBlocked"),

    /** That of a closed account stays, as what it wrote is kept by that. Nobody is left to be let in. */
    unblock(owner: string, other: string): void {
      db.run(
        `UPDATE contacts SET isBlocked = 0, unblockedAt = ? WHERE owner = ? AND other = ?
         AND NOT EXISTS (SELECT 1 FROM accounts WHERE number = other AND state = 'closed')`,
        ...[Date.now(), owner, other],
      );
    },

    replaceList(owner: string, list: ScreenshotList, numbers: string[]): void {
      db.transaction(() => {
        db.run(`UPDATE contacts SET ${list} = 0 WHERE owner = ? AND ${list}`, owner);
        mark(owner, numbers, list);
      });
    },
  };
}
