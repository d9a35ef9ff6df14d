import { getAccurateTime } from "@/core/time/clock";
import { isClockInDoubt } from "@/core/time/serverClock";
import type { SqlStatement } from "@/device";
import { padNumber } from "@/wire/numbers";
import { isPlausible } from "@/wire/time";
import { deleteRows, findRow, updateRows, writeAll } from "../engine/execute";
import {
  deleteStatement,
  insertStatement,
  selectStatement,
  updateStatement,
} from "../engine/statements";
import type { Row } from "../schema/catalogue";
import { inTurn } from "./inTurn";
import { EWrongPinTimes, LOCKOUT_AT_ATTEMPT } from "./wrongPinTimes";

/** Each has a count of its own, and only the same one, typed, forgives the guesses at it. */
export type GuessedSecret = "pin" | "password";

export interface Lockout {
  wrongCount: number;
  /** Milliseconds of the server clock; null before the first lockout. */
  startTime: number | null;
  /** Seconds; null before the first lockout. */
  totalDuration: number | null;
  /** Of the last guess, by the server's clock; null where that clock wasn't certain. */
  guessedAt: number | null;
  /** Wrong attempts from before these, which a decoy has only seemed to forgive. */
  hidden: number;
  /** When the first of those was made, by the server's clock; null until that was certain. */
  hiddenSince: number | null;
}

const DAY_MS = 24 * 60 * 60 * 1000;
/** Guesses further apart than this don't add up: an account that is rarely opened has nobody to forgive them. */
const GUESS_LASTS_MS = 30 * DAY_MS;
/** A lockout for good doesn't end with its guesses. */
const IS_FOR_GOOD = `ifnull(totalDuration, 0) = ${EWrongPinTimes.PERMANENT}`;

const TABLES = { pin: "lockedAccounts", password: "lockedPasswords" } as const;

type StoredLockout = Row<"lockedAccounts">;

const lockoutFrom = ({ limitId, userNumber, ...stored }: StoredLockout): Lockout => ({
  ...stored,
  wrongCount: stored.wrongCount ?? 1,
  hidden: stored.hidden ?? 0,
});

async function readLockout(userNumber: string, secret: GuessedSecret): Promise<Lockout | null> {
  const row = await findRow(TABLES[secret], { userNumber });
  if (!row) return null;
  const lockout = lockoutFrom(row);
  // A lockout from when the clock ran ahead would end only hours or months from now, so its fifteen
  // minutes begin anew.
  if (lockout.startTime !== null && !isPlausible(lockout.startTime, getAccurateTime())) {
    lockout.startTime = getAccurateTime();
    await updateRows(TABLES[secret], { startTime: lockout.startTime }, { userNumber });
  }
  return lockout;
}

const COUNTED = "ifnull(wrongCount, 1) + 1";
const LOCKOUTS = Object.entries(LOCKOUT_AT_ATTEMPT)
  .map(([attempt, seconds]) => `WHEN ${attempt} THEN ${seconds}`)
  .join(" ");

/** By the server's clock, or null: whoever sets the phone's clock ahead gets no new guesses. */
const certainTime = () => (isClockInDoubt() ? null : getAccurateTime());

/** Whoever has typed a PIN waits for it. */
const writeTogether = (statements: readonly SqlStatement[]) =>
  writeAll(statements.map((statement) => ({ ...statement, changesNoChat: true })));

/** Of both secrets, in one question. */
export function getLockouts(number: string): Promise<Record<GuessedSecret, Lockout | null>> {
  const userNumber = padNumber(number);
  return inTurn(userNumber, async () => {
    const reading = [readLockout(userNumber, "pin"), readLockout(userNumber, "password")] as const;
    const [pin, password] = await Promise.all(reading);
    return { pin, password };
  });
}

/**
 * Counts a wrong guess, in one commit: whoever ends the app in the midst wins nothing. Gives the record as it was before,
 * and as it is now unless this guess has begun it.
 */
export async function addWrongAttempt(
  number: string,
  firstCount: number,
  secret: GuessedSecret,
): Promise<{ before: Lockout | null; after?: Lockout }> {
  const userNumber = padNumber(number);
  const table = TABLES[secret];
  const guessedAt = certainTime();
  const reading = selectStatement(table, { userNumber });
  const results = await writeTogether([
    reading,
    {
      sql: `DELETE FROM ${table}
        WHERE userNumber = ? AND ? - guessedAt >= ${GUESS_LASTS_MS} AND NOT ${IS_FOR_GOOD}`,
      params: [userNumber, guessedAt],
    },
    {
      sql: `INSERT INTO ${table} (userNumber, wrongCount, guessedAt) VALUES (?, ?, ?)
        ON CONFLICT DO UPDATE SET wrongCount = ${COUNTED}, guessedAt = excluded.guessedAt,
          hiddenSince = CASE WHEN hidden > 0 THEN ifnull(hiddenSince, excluded.guessedAt) END,
          totalDuration = CASE ${COUNTED} ${LOCKOUTS} ELSE totalDuration END,
          startTime = CASE WHEN ${COUNTED} IN (${Object.keys(LOCKOUT_AT_ATTEMPT)}) THEN ? ELSE startTime END`,
      params: [userNumber, firstCount, guessedAt, getAccurateTime()],
    },
    reading,
  ]);
  const [before, after] = [results[0], results[3]].map((result) => {
    const row = result?.rows[0] as StoredLockout | undefined;
    return row && lockoutFrom(row);
  });
  return { before: before ?? null, ...(before && after && { after }) };
}

/**
 * For a guess that wasn't wrong: it is counted and taken back in one commit, which fails on a full disk as any other
 * does. The database would leave out a write that changes nothing. If it was the reverse PIN, that is noted in the same commit.
 */
export async function passAttempt(
  number: string,
  secret: GuessedSecret,
  reverseTypedAt?: number,
): Promise<void> {
  const userNumber = padNumber(number);
  const table = TABLES[secret];
  const none = {
    ...{ wrongCount: 0, startTime: null, totalDuration: null, guessedAt: null },
    ...{ hidden: 0, hiddenSince: null },
  };
  const count = (step: "+ 1" | "- 1") => ({
    sql: `UPDATE ${table} SET wrongCount = wrongCount ${step} WHERE userNumber = ?`,
    params: [userNumber],
  });
  await writeTogether([
    insertStatement(table, { ...none, userNumber }, { onConflict: "ignore" }),
    count("+ 1"),
    count("- 1"),
    deleteStatement(table, { userNumber, wrongCount: 0, hidden: 0 }),
    ...(reverseTypedAt ? [updateStatement("user", { reverseTypedAt }, { userNumber })] : []),
  ]);
}

/** Puts the count back as it was read. */
export async function restoreLockedAccount(
  number: string,
  lockout: Lockout | null,
  secret: GuessedSecret = "pin",
): Promise<void> {
  if (!lockout) return deleteLockedAccount(number, secret);
  const userNumber = padNumber(number);
  const before = { ...lockout, userNumber };
  await inTurn(userNumber, () => updateRows(TABLES[secret], before, { userNumber }));
}

/** For a decoy PIN: whoever looks on finds them forgiven, and they go on counting. */
export async function hideWrongAttempts(number: string): Promise<void> {
  const userNumber = padNumber(number);
  const sql = `UPDATE lockedAccounts SET hidden = ifnull(hidden, 0) + ifnull(wrongCount, 1),
    hiddenSince = ifnull(hiddenSince, ifnull(guessedAt, ?)),
    wrongCount = 0, startTime = NULL, totalDuration = NULL WHERE userNumber = ?`;
  await inTurn(userNumber, () => writeTogether([{ sql, params: [certainTime(), userNumber] }]));
}

/**
 * How many there were since the real PIN was last typed, if a decoy has hidden some; else the lock itself sees to them. A day
 * after the first, what is hidden is forgiven.
 */
export async function countBesideDecoy(number: string): Promise<number> {
  const userNumber = padNumber(number);
  const row = await findRow(TABLES.pin, { userNumber });
  if (!row?.hidden) return 0;
  const now = certainTime();
  if (now === null || row.hiddenSince === null || now - row.hiddenSince < DAY_MS) {
    return row.hidden + (row.wrongCount ?? 0);
  }
  await inTurn(userNumber, () =>
    updateRows(TABLES.pin, { hidden: 0, hiddenSince: null }, { userNumber }),
  );
  return 0;
}

export async function deleteLockedAccount(
  number: string,
  secret: GuessedSecret = "pin",
): Promise<void> {
  const userNumber = padNumber(number);
  await inTurn(userNumber, () => deleteRows(TABLES[secret], { userNumber }));
}
