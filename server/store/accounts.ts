import { z } from "zod";
import { type Database, jsonColumn } from "./database";
import { type Patch, patched } from "./patch";
import { type Profile, profileSchema } from "./profile";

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

export function accountStore(db: Database) {
  const find = db.remember(["accounts"], (number: string) =>
    db.get(accountRow, "SELECT * FROM accounts WHERE number = ?", number),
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

    findByLoginId: (loginId: string) =>
      db.get(accountRow, "SELECT * FROM accounts WHERE loginId = ?", loginId),

    create(number: string, publicKey: string, profile: Patch<Profile>): void {
      db.run(
        "INSERT INTO accounts (number, publicKey, keyChangedAt, profile) VALUES (?, ?, ?, ?)",
        number,
        publicKey,
        Date.now(),
        JSON.stringify(profile),
      );
    },

    update(number: string, patch: Patch<Profile>): void {
      const profile = JSON.stringify(patched(get(number).profile, patch));
      db.run(
        "UPDATE accounts SET profile = ? WHERE number = ? AND state <> 'closed'",
        profile,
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
