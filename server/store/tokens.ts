import { createHash, randomBytes, randomUUID } from "node:crypto";
import { z } from "zod";
import { DAY, MINUTE } from "../time";
import type { Database } from "./database";
import type { DeviceRef } from "./devices";
import type { deviceTokenStore } from "./deviceTokens";
import { forgetOldest } from "./forgetting";

/** The app renews after 35 hours; the old token stays good for whatever still carries it. */
const LIFE = { user: 7 * DAY, recovery: 10 * MINUTE };
export const LONGEST_TOKEN_LIFE = Math.max(...Object.values(LIFE));
const KEPT_PER_DEVICE = 10;
const NEW_FOR = 10 * MINUTE;

const tokenRow = z.object({
  /** Those of devices lie here only if an earlier release has issued them. */
  kind: z.enum(["device", "user", "recovery"]),
  /** Empty for a device token. */
  account: z.string(),
  udid: z.string(),
  /** After a change of PIN or password: `untilRenewal` made the change, all others are `outdated`. */
  state: z.enum(["good", "untilRenewal", "outdated"]),
});

export type TokenHolder = z.infer<typeof tokenRow>;

interface NewToken extends DeviceRef {
  kind: keyof typeof LIFE;
  /** The token that this one renews. Both belong to the same session. */
  former?: string;
}

/** Tokens are 256 random bits, so a fast digest is enough to make a stolen file useless. */
const digestOf = (token: string) => createHash("sha256").update(token).digest("hex");

const storedToken = tokenRow.extend({ expiresAt: z.number(), session: z.string() });

export function tokenStore(db: Database, ofDevices: ReturnType<typeof deviceTokenStore>) {
  const rowOf = db.remember(["tokens"], (token: string) =>
    db.get(storedToken, "SELECT * FROM tokens WHERE digest = ?", digestOf(token)),
  );

  function sessionOf(token: string, device: DeviceRef): string | undefined {
    const row = rowOf(token);
    return row?.account === device.account && row.udid === device.udid ? row.session : undefined;
  }

  /** After a change of what they were given for, too: somebody else may have known it. */
  function endRecoveries(account: string): void {
    db.run("DELETE FROM tokens WHERE account = ? AND kind = 'recovery'", account);
  }

  return {
    issueToDevice: ofDevices.issue,

    issue({ kind, account, udid, former = "" }: NewToken): string {
      const token = randomBytes(32).toString("base64url");
      const expiresAt = Date.now() + LIFE[kind];
      const session = sessionOf(former, { account, udid }) ?? randomUUID();
      db.transaction(() => {
        db.run(
          `INSERT INTO tokens (digest, kind, account, udid, expiresAt, session)
           VALUES (?, ?, ?, ?, ?, ?)`,
          ...[digestOf(token), kind, account, udid, expiresAt, session],
        );
        db.run(
          `DELETE FROM tokens WHERE rowid IN (SELECT rowid FROM tokens
           WHERE account = ? AND udid = ? AND kind = ? ORDER BY rowid DESC LIMIT -1 OFFSET ?)`,
          ...[account, udid, kind, KEPT_PER_DEVICE],
        );
      });
      return token;
    },

    find(token: string): TokenHolder | null {
      const row = rowOf(token);
      if (row) return row.expiresAt > Date.now() ? row : null;
      const udid = ofDevices.find(token);
      return udid === null ? null : { kind: "device", account: "", udid, state: "good" };
    },

    /**
     * Whether the token's device has shown the password within the last minutes, or since that moment. A token from later
     * than now is none: the clock was put back.
     */
    isNew(token: string, since = Number.POSITIVE_INFINITY): boolean {
      const row = rowOf(token);
      const shownAt = row?.kind === "user" ? row.expiresAt - LIFE.user : 0;
      const now = Date.now();
      return shownAt >= Math.min(since, now - NEW_FOR) && shownAt < now + NEW_FOR;
    },

    isNewest(token: string): boolean {
      return db.has(
        `SELECT 1 FROM tokens AS own WHERE digest = ? AND NOT EXISTS (SELECT 1 FROM tokens AS later
         WHERE later.account = own.account AND later.udid = own.udid AND later.kind = own.kind
         AND later.rowid > own.rowid)`,
        digestOf(token),
      );
    },

    revokeForDevice({ account, udid }: DeviceRef): void {
      db.run("DELETE FROM tokens WHERE account = ? AND udid = ?", account, udid);
    },

    /**
     * Revokes the tokens of the session that `token` belongs to, and all from before it. Says
     * whether the device has begun another session since.
     */
    revokeSession({ account, udid }: DeviceRef, token: string): boolean {
      const device = [account, udid];
      db.run(
        `DELETE FROM tokens WHERE account = ?1 AND udid = ?2 AND rowid <= (SELECT max(rowid) FROM tokens
         WHERE account = ?1 AND udid = ?2 AND session = ?3)`,
        ...[...device, sessionOf(token, { account, udid }) ?? ""],
      );
      return db.has(
        "SELECT 1 FROM tokens WHERE account = ? AND udid = ? AND kind = 'user'",
        ...device,
      );
    },

    endRecoveries,

    outdate(account: string, changersToken = ""): void {
      endRecoveries(account);
      db.run(
        "UPDATE tokens SET state = iif(digest = ?, 'untilRenewal', 'outdated') WHERE account = ?",
        digestOf(changersToken),
        account,
      );
    },

    forgetOld(): void {
      forgetOldest(db, "tokens", "expiresAt", Date.now());
    },

    revokeOutdated({ account, udid }: DeviceRef): void {
      db.run(
        "DELETE FROM tokens WHERE account = ? AND udid = ? AND state <> 'good'",
        account,
        udid,
      );
    },
  };
}
