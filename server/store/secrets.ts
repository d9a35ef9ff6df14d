import { z } from "zod";
import { DAY, MINUTE } from "../time";
import type { Database } from "./database";
import type { DeviceRef } from "./devices";

export type SecretKind = "password" | "pin" | "reversedPin" | "phrase" | "answers";
export type CodePurpose = "recoveryEmail" | "recovery" | "twoStepEmail" | "secondStep";
/** What a wrong attempt was aimed at. Knowing one secret forgives no guesses at another. */
export type AttemptKind = "pin" | "password" | "phrase" | "answers" | CodePurpose;

const CODE_LIFE = 10 * MINUTE;
const ATTEMPT_MEMORY = 30 * DAY;

const hashRow = z.object({ hash: z.string() });
const codeRow = z.object({ email: z.string(), hash: z.string() });
const attemptsRow = z.object({ count: z.number(), lastAt: z.number() });
const ATTEMPTS =
  "SELECT count(*) AS count, max(at) AS lastAt FROM wrongAttempts WHERE account = ?1";

/** Holds hashes only: `security/hashing` makes them. */
export function secretStore(db: Database) {
  return {
    hashOf: (account: string, kind: SecretKind) =>
      db.get(hashRow, "SELECT hash FROM secrets WHERE account = ? AND kind = ?", account, kind)
        ?.hash ?? null,

    save(account: string, hashes: { [Kind in SecretKind]?: string }): void {
      for (const [kind, hash] of Object.entries(hashes)) {
        db.run("REPLACE INTO secrets VALUES (?, ?, ?)", account, kind, hash);
      }
    },

    saveCode(account: string, purpose: CodePurpose, code: z.infer<typeof codeRow>): void {
      db.run(
        "REPLACE INTO mailedCodes VALUES (?, ?, ?, ?, ?)",
        account,
        purpose,
        code.email,
        code.hash,
        Date.now() + CODE_LIFE,
      );
    },

    findCode: (account: string, purpose: CodePurpose) =>
      db.get(
        codeRow,
        "SELECT * FROM mailedCodes WHERE account = ? AND purpose = ? AND expiresAt > ?",
        account,
        purpose,
        Date.now(),
      ),

    removeCode(account: string, purpose: CodePurpose): void {
      db.run("DELETE FROM mailedCodes WHERE account = ? AND purpose = ?", account, purpose);
    },

    /** The one device's. */
    wrongAttemptsBy: ({ account, udid }: DeviceRef) =>
      db.get(attemptsRow, `${ATTEMPTS} AND udid = ?2 GROUP BY account`, account, udid),

    /** Those of all devices together that don't hold the account. */
    wrongAttemptsByStrangers: (account: string) =>
      db.get(
        attemptsRow,
        `${ATTEMPTS} AND udid NOT IN
         (SELECT udid FROM devices WHERE account = ?1 AND role IN ('primary', 'linked'))
         GROUP BY account`,
        account,
      ),

    addWrongAttempt({ account, udid }: DeviceRef, kind: AttemptKind): void {
      db.run("INSERT INTO wrongAttempts VALUES (?, ?, ?, ?)", account, kind, Date.now(), udid);
    },

    forgiveAttempts({ account, udid }: DeviceRef, kind: AttemptKind): void {
      db.run(
        "DELETE FROM wrongAttempts WHERE account = ? AND udid = ? AND kind = ?",
        account,
        udid,
        kind,
      );
    },

    /** For a secret that has been replaced: what was tried before says nothing of the new one. */
    forgiveAllAttempts(account: string, kind: AttemptKind): void {
      db.run("DELETE FROM wrongAttempts WHERE account = ? AND kind = ?", account, kind);
    },

    forgetOld(): void {
      db.run("DELETE FROM mailedCodes WHERE expiresAt < ?", Date.now());
      db.run("DELETE FROM wrongAttempts WHERE at < ?", Date.now() - ATTEMPT_MEMORY);
      // From before the clock was put back: its lock would last until the clock is there again.
      db.run("UPDATE wrongAttempts SET at = ?1 WHERE at > ?1", Date.now());
    },
  };
}
