import { getAccurateTime } from "@/core/time/clock";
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
}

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
  };
}

function afterWrongAttempt(before: Lockout, now: number): Lockout {
  const wrongCount = before.wrongCount + 1;
  const totalDuration = LOCKOUT_AT_ATTEMPT[wrongCount];
  return totalDuration ? { wrongCount, totalDuration, startTime: now } : { ...before, wrongCount };
}

export function getLockedAccount(
  number: string,
  secret: GuessedSecret = "pin",
): Promise<(Lockout & { userNumber: string }) | null> {
  const userNumber = padNumber(number);
  return inTurn(userNumber, async () => {
    const lockout = await readLockout(userNumber, secret);
    return lockout && { ...lockout, userNumber };
  });
}

/** Counts a wrong guess. The first one gives nothing; later ones the new state. */
export function addLockedAccount(
  account: { userNumber: string },
  firstCount?: number,
  secret: GuessedSecret = "pin",
): Promise<Lockout | undefined> {
  const userNumber = padNumber(account.userNumber);
  return inTurn(userNumber, async () => {
    const before = await readLockout(userNumber, secret);
    if (!before) {
      await insertRow(TABLES[secret], { userNumber, wrongCount: firstCount || 1 });
      return undefined;
    }
    const after = afterWrongAttempt(before, getAccurateTime());
    await updateRows(TABLES[secret], after, { userNumber });
    return after;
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
  const { wrongCount, startTime, totalDuration } = lockout;
  const before = { wrongCount, startTime, totalDuration };
  await inTurn(userNumber, () => updateRows(TABLES[secret], before, { userNumber }));
}

export async function deleteLockedAccount(
  number: string,
  secret: GuessedSecret = "pin",
): Promise<void> {
  const userNumber = padNumber(number);
  await inTurn(userNumber, () => deleteRows(TABLES[secret], { userNumber }));
}
