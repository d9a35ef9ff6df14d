import { getAccurateTime } from "@/core/time/clock";
import { isClockInDoubt } from "@/core/time/serverClock";
import { padNumber } from "@/wire/numbers";
import { isPlausible } from "@/wire/time";
import { deleteRows, findRow, insertRow, updateRows } from "../engine/execute";
import { inTurn } from "./inTurn";
import { LOCKOUT_AT_ATTEMPT } from "./wrongPinTimes";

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
}

/** Guesses further apart than this don't add up: an account that is rarely opened has nobody to forgive them. */
const GUESS_LASTS_MS = 30 * 24 * 60 * 60 * 1000;

const TABLES = { pin: "lockedAccounts", password: "lockedPasswords" } as const;

async function readLockout(userNumber: string, secret: GuessedSecret): Promise<Lockout | null> {
  const row = await findRow(TABLES[secret], { userNumber });
  if (!row) return null;
  let { startTime } = row;
  // A lockout from when the clock ran ahead would end only hours or months from now, so its fifteen
  // minutes begin anew.
  if (startTime !== null && !isPlausible(startTime, getAccurateTime())) {
    startTime = getAccurateTime();
    await updateRows(TABLES[secret], { startTime }, { userNumber });
  }
  return {
    wrongCount: row.wrongCount ?? 1,
    startTime,
    totalDuration: row.totalDuration,
    guessedAt: row.guessedAt,
  };
}

/** `first` is the record if this guess begins it. Whoever sets the phone's clock ahead gets no new guesses. */
function afterWrongAttempt(before: Lockout, first: Lockout): Lockout {
  const { guessedAt } = first;
  const apart = (guessedAt ?? 0) - (before.guessedAt ?? Infinity);
  if (apart >= GUESS_LASTS_MS) return first;
  const wrongCount = before.wrongCount + 1;
  const totalDuration = LOCKOUT_AT_ATTEMPT[wrongCount];
  const lockout = totalDuration ? { totalDuration, startTime: getAccurateTime() } : {};
  return { ...before, ...lockout, wrongCount, guessedAt };
}

/** Of both secrets, in one question. */
export function getLockouts(number: string): Promise<Record<GuessedSecret, Lockout | null>> {
  const userNumber = padNumber(number);
  return inTurn(userNumber, async () => {
    const reading = [readLockout(userNumber, "pin"), readLockout(userNumber, "password")] as const;
    const [pin, password] = await Promise.all(reading);
    return { pin, password };
  });
}

/** Counts a wrong guess. Gives the record as it was before, and as it is now unless this guess has begun it. */
export function addWrongAttempt(
  number: string,
  firstCount: number,
  secret: GuessedSecret,
): Promise<{ before: Lockout | null; after?: Lockout }> {
  const userNumber = padNumber(number);
  return inTurn(userNumber, async () => {
    // Mostly none is on record, and whoever has typed the right one waits for no second question.
    const guessedAt = isClockInDoubt() ? null : getAccurateTime();
    const first = { wrongCount: firstCount, startTime: null, totalDuration: null, guessedAt };
    const row = { ...first, userNumber };
    const begun = await insertRow(TABLES[secret], row, { onConflict: "ignore" });
    const before = begun.rowsAffected > 0 ? null : await readLockout(userNumber, secret);
    if (!before) return { before };
    const after = afterWrongAttempt(before, first);
    await updateRows(TABLES[secret], after, { userNumber });
    return { before, after };
  });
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

export async function deleteLockedAccount(
  number: string,
  secret: GuessedSecret = "pin",
): Promise<void> {
  const userNumber = padNumber(number);
  await inTurn(userNumber, () => deleteRows(TABLES[secret], { userNumber }));
}
