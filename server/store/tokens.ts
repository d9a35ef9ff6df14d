import { createHash, randomBytes } from "node:crypto";
import { z } from "zod";
import { DAY, MINUTE } from "../time";
import type { Database } from "./database";

/** The app renews after 35 hours; the old token stays good for whatever still carries it. */
const LIFE = { device: 7 * DAY, user: 7 * DAY, recovery: 10 * MINUTE };

const tokenRow = z.object({
  kind: z.enum(["device", "user", "recovery"]),
  /** Empty for a device token. */
  account: z.string(),
  udid: z.string(),
});

export type TokenHolder = z.infer<typeof tokenRow>;

/** Tokens are 256 random bits, so a fast digest is enough to make a stolen file useless. */
const digestOf = (token: string) => createHash("sha256").update(token).digest("hex");

export function tokenStore(db: Database) {
  return {
    issue({ kind, account, udid }: TokenHolder): string {
      const token = randomBytes(32).toString("base64url");
      const expiresAt = Date.now() + LIFE[kind];
      db.run(
        "INSERT INTO tokens VALUES (?, ?, ?, ?, ?)",
        digestOf(token),
        kind,
        account,
        udid,
        expiresAt,
      );
      return token;
    },

    find: (token: string) =>
      db.get(
        tokenRow,
        "SELECT * FROM tokens WHERE digest = ? AND expiresAt > ?",
        digestOf(token),
        Date.now(),
      ),

    revokeForDevice(account: string, udid: string): void {
      db.run("DELETE FROM tokens WHERE account = ? AND udid = ?", account, udid);
    },

    /** False when there was none left to use up. */
    useUpRecovery: (account: string) =>
      db.run("DELETE FROM tokens WHERE account = ? AND kind = 'recovery'", account) > 0,
  };
}
