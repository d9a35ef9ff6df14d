import { z } from "zod";
import { settingsWith } from "@/wire/settingViews";
import { type Database, jsonColumn } from "./database";
import { type Patch, patched } from "./patch";
import { type Profile, profileSchema } from "./profile";

const thumbRow = z.object({ thumbBase64: z.string() });

const accountRow = z.object({
  number: z.string(),
  /** A closed account stays as a bare row, so that its number is never handed out again. */
  state: z.enum(["active", "blocked", "closed"]),
  loginId: z.string().nullable(),
  publicKey: z.string(),
  keyChangedAt: z.number(),
  profile: jsonColumn(profileSchema),
});

export type Account = z.infer<typeof accountRow>;

const COLUMNS = Object.keys(accountRow.shape).join(", ");

const PROTECTIONS = settingsWith("protection");

/** A phone that was away may bring a choice that is older than the last one. */
function withTimes(profile: Profile, change: Patch<Profile>): Patch<Profile> {
  const set = PROTECTIONS.filter((name) => change[name] !== undefined);
  if (set.length === 0) return change;
  const times = Object.fromEntries(set.map((name) => [name, Date.now()]));
  return { ...change, protectionsSetAt: { ...profile.protectionsSetAt, ...times } };
}

/** The small picture stays out of the profile, which every message reads. */
type Changes = Patch<Profile & z.infer<typeof thumbRow>>;

export function accountStore(db: Database) {
  const find = db.remember(["accounts"], (number: string) =>
    db.get(accountRow, `SELECT ${COLUMNS} FROM accounts WHERE number = ?`, number),
  );

  /** For numbers that a token or another row vouches for. */
  function get(number: string): Account {
    const account = find(number);
    if (!account) throw new Error("An account that is referred to has no row");
    return account;
  }

  return {
    find,
    get,

    findOpen(number: string): Account | null {
      const account = find(number);
      return account?.state === "closed" ? null : account;
    },

    /** Those of `numbers` whose accounts are open, in one reading: there may be thousands. */
    openAmong: (numbers: readonly string[]): ReadonlySet<string> =>
      new Set(
        db
          .all(
            z.object({ number: z.string() }),
            `SELECT number FROM accounts
             WHERE number IN (SELECT value FROM json_each(?)) AND state <> 'closed'`,
            JSON.stringify(numbers),
          )
          .map(({ number }) => number),
      ),

    /** The names of those of `numbers` whose accounts are open, by number. */
    namesAmong: (numbers: readonly string[]): ReadonlyMap<string, string> =>
      new Map(
        db
          .all(
            z.object({ number: z.string(), name: z.string() }),
            `SELECT number, json_extract(profile, '$.userName') AS name FROM accounts
             WHERE number IN (SELECT value FROM json_each(?)) AND state <> 'closed'`,
            JSON.stringify(numbers),
          )
          .map(({ number, name }) => [number, name]),
      ),

    findByLoginId: (loginId: string) =>
      db.get(accountRow, `SELECT ${COLUMNS} FROM accounts WHERE loginId = ?`, loginId),

    create(number: string, publicKey: string, { thumbBase64 = "", ...profile }: Changes): void {
      db.run(
        `INSERT INTO accounts (number, publicKey, keyChangedAt, profile, thumbBase64)
         VALUES (?, ?, ?, ?, ?)`,
        ...[number, publicKey, Date.now(), JSON.stringify(profile), thumbBase64],
      );
    },

    thumbOf: (number: string) =>
      db.get(thumbRow, "SELECT thumbBase64 FROM accounts WHERE number = ?", number)?.thumbBase64 ??
      "",

    update(number: string, { thumbBase64, ...patch }: Changes): void {
      const { profile } = get(number);
      db.run(
        `UPDATE accounts SET profile = ?, thumbBase64 = coalesce(?, thumbBase64)
         WHERE number = ? AND state <> 'closed'`,
        JSON.stringify(patched(profile, withTimes(profile, patch))),
        thumbBase64 ?? null,
        number,
      );
    },

    /** Friends fetch the key again when its date moves, so the date moves exactly with the key. */
    setPublicKey(number: string, publicKey: string): void {
      db.run(
        `UPDATE accounts SET publicKey = ?1, keyChangedAt = max(keyChangedAt + 1, ?2)
         WHERE number = ?3 AND publicKey <> ?1`,
        publicKey,
        Date.now(),
        number,
      );
    },

    setLoginId(number: string, loginId: string): void {
      db.run("UPDATE accounts SET loginId = ? WHERE number = ?", loginId, number);
    },

    setBlocked(number: string, isBlocked: boolean): void {
      db.run(
        "UPDATE accounts SET state = ? WHERE number = ? AND state <> 'closed'",
        isBlocked ? "blocked" : "active",
        number,
      );
    },
  };
}
