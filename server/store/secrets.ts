import { z } from "zod";
import { DAY, MINUTE } from "../time";
import type { Database } from "./database";
import type { DeviceRef } from "./devices";
import { forgetOldest } from "./forgetting";

export type SecretKind = "password" | "pin" | "reversedPin" | "phrase" | "answers";
export type CodePurpose = "recoveryEmail" | "recovery" | "twoStepEmail" | "secondStep";
/**
 * What a wrong attempt was aimed at. Each has a count and a lock of its own. `chosenPin` is the owner's PIN as well, with
 * which one was compared that waits for the mailed code, and `formerPin` whichever a new one mustn't be backwards.
 * `formerPinByProof` is the same for a new one that has to wait for the code: whoever has only the phrase could otherwise
 * keep the owner from choosing one by the present PIN.
 */
export type AttemptKind =
  "pin" | "chosenPin" | "formerPin" | "formerPinByProof" | "password" | "phrase" | "answers";

const CODE_LIFE = 10 * MINUTE;
/**
 * After this many tries, another code has to be mailed. A person mistypes a few, and nobody finds
 * six digits with them.
 */
const TRIES_AT_CODE = 5;
const ATTEMPT_MEMORY = 30 * DAY;

const hashRow = z.object({ hash: z.string() });
const codeRow = z.object({ email: z.string(), hash: z.string() });
const THE_CODE = "WHERE account = ? AND purpose = ? AND udid = ?";
const attemptsRow = z.object({ count: z.number(), lastAt: z.number() });
const ATTEMPTS =
  "SELECT count(*) AS count, max(at) AS lastAt FROM wrongAttempts WHERE account = ?1 AND kind = ?2";

/** Holds hashes only: `security/hashing` makes them. */
export function secretStore(db: Database) {
  return {
    hashOf: (account: string, kind: SecretKind) =>
      db.get(hashRow, "SELECT hash FROM secrets WHERE account = ? AND kind = ?", account, kind)
        ?.hash ?? null,

    save(account: string, hashes: { [Kind in SecretKind]?: string }): void {
      for (const [kind, hash] of Object.entries(hashes)) {
        db.put("secrets", { account, kind, hash });
      }
    },

    saveCode(
      { account, udid }: DeviceRef,
      purpose: CodePurpose,
      { email, hash }: z.infer<typeof codeRow>,
    ): void {
      db.run(
        `REPLACE INTO mailedCodes (account, purpose, udid, email, hash, expiresAt)
         VALUES (?, ?, ?, ?, ?, ?)`,
        ...[account, purpose, udid, email, hash, Date.now() + CODE_LIFE],
      );
    },

    /** The code that this device has asked for, for one try at it. */
    tryCode({ account, udid }: DeviceRef, purpose: CodePurpose) {
      const key = [account, purpose, udid];
      const isOpen = db.run(
        `UPDATE mailedCodes SET tries = tries + 1 ${THE_CODE} AND expiresAt > ? AND tries < ?`,
        ...[...key, Date.now(), TRIES_AT_CODE],
      );
      return isOpen
        ? db.get(codeRow, `SELECT email, hash FROM mailedCodes ${THE_CODE}`, ...key)
        : null;
    },

    /** Whether it was still there. */
    removeCode: ({ account, udid }: DeviceRef, purpose: CodePurpose): boolean =>
      db.run(`DELETE FROM mailedCodes ${THE_CODE}`, account, purpose, udid) > 0,

    /** The wrong attempts by this device alone. */
    wrongAttemptsBy: ({ account, udid }: DeviceRef, kind: AttemptKind) =>
      db.get(attemptsRow, `${ATTEMPTS} AND udid = ?3 GROUP BY account`, account, kind, udid),

    /** The wrong attempts by all devices together that don't hold the account. */
    wrongAttemptsByStrangers: (account: string, kind: AttemptKind) =>
      db.get(
        attemptsRow,
        `${ATTEMPTS} AND udid NOT IN
         (SELECT udid FROM devices WHERE account = ?1 AND role IN ('primary', 'linked'))
         GROUP BY account`,
        account,
        kind,
      ),

    addWrongAttempt({ account, udid }: DeviceRef, kind: AttemptKind): void {
      db.put("wrongAttempts", { account, udid, kind, at: Date.now() });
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
      forgetOldest(db, "mailedCodes", "expiresAt", Date.now());
      forgetOldest(db, "wrongAttempts", "at", Date.now() - ATTEMPT_MEMORY);
      // Attempts from before the clock was put back: their lock would last until the clock catches up.
      db.run("UPDATE wrongAttempts SET at = ?1 WHERE at > ?1", Date.now());
    },
  };
}
