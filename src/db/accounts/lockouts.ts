import { getAccurateTime } from "@/core/time/clock";
import { padNumber } from "@/wire/numbers";
import { isPlausible } from "@/wire/time";
import { deleteRows, findRow, insertRow, updateRows } from "../engine/execute";
import { inTurn } from "./inTurn";
import { LOCKOUT_AT_ATTEMPT } from "./wrongPinTimes";

export interface Lockout {
  wrongCount: number;
  /** Milliseconds of the server clock; null before the first lockout. */
  startTime: number | null;
  /** Seconds; null before the first lockout. */
  totalDuration: number | null;
}

async function readLockout(userNumber: string): Promise<Lockout | null> {
  const row = await findRow("lockedAccounts", { userNumber });
  if (!row) return null;
  let { startTime } = row;
  // By a clock that ran ahead, fifteen minutes would end only hours or months from now: they begin anew.
  if (startTime !== null && !isPlausible(startTime, getAccurateTime())) {
    startTime = getAccurateTime();
    await updateRows("lockedAccounts", { startTime }, { userNumber });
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
): Promise<(Lockout & { userNumber: string }) | null> {
  const userNumber = padNumber(number);
  return inTurn(userNumber, async () => {
    const lockout = await readLockout(userNumber);
    return lockout && { ...lockout, userNumber };
  });
}

/** Counts a wrong PIN or password. The first one gives nothing; later ones the new state. */
export function addLockedAccount(
  account: { userNumber: string },
  firstCount?: number,
): Promise<Lockout | undefined> {
  const userNumber = padNumber(account.userNumber);
  return inTurn(userNumber, async () => {
    const before = await readLockout(userNumber);
    if (!before) {
      await insertRow("lockedAccounts", { userNumber, wrongCount: firstCount || 1 });
      return undefined;
    }
    const after = afterWrongAttempt(before, getAccurateTime());
    await updateRows("lockedAccounts", after, { userNumber });
    return after;
  });
}

/** Puts the count back as it was read. */
export async function restoreLockedAccount(number: string, lockout: Lockout | null): Promise<void> {
  if (!lockout) return deleteLockedAccount(number);
  const userNumber = padNumber(number);
  await inTurn(userNumber, () => updateRows("lockedAccounts", { ...lockout }, { userNumber }));
}

export async function deleteLockedAccount(number: string): Promise<void> {
  const userNumber = padNumber(number);
  await inTurn(userNumber, () => deleteRows("lockedAccounts", { userNumber }));
}
