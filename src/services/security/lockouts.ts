import { durationText, translateText } from "@/core/texts";
import { getAccurateTime } from "@/core/time/clock";
import type { Lockout } from "@/db/accounts/lockouts";
import { EWrongPinTimes } from "@/db/accounts/wrongPinTimes";

const MINUTE = 60;
const HOUR = 60 * MINUTE;

export interface WrongAttemptInfo {
  /** Says how many tries are left (`TRIES_LEFT`). At the lock it is one less than the wrong attempts made. */
  onScreenCount: number;
  /** The length of the lockout that comes next. Empty where a sign-out comes. */
  lockedTime: string;
  /** Of earlier entries: none was refused just now. */
  isOnRecord?: boolean;
}

/** For the next entry, of which nothing is known yet. */
export const asOnRecord = (info?: WrongAttemptInfo): WrongAttemptInfo | undefined =>
  info && { ...info, isOnRecord: true };

/** The lockout that an account with up to so many wrong attempts is warned of. */
const WARNED_OF = [
  { upTo: 3, seconds: EWrongPinTimes.FIFTEEN_MINUTES },
  { upTo: 5, seconds: EWrongPinTimes.ONE_HOUR },
  { upTo: 6, seconds: EWrongPinTimes.TWELVE_HOUR },
  { upTo: 7, seconds: EWrongPinTimes.ONE_DAY },
  { upTo: 8, seconds: EWrongPinTimes.PERMANENT },
];

/** The whole length of a lockout. */
export function checkLockedAccTime({ totalDuration }: Pick<Lockout, "totalDuration">): string {
  const seconds = totalDuration ?? 0;
  if (seconds === EWrongPinTimes.PERMANENT) return translateText("EVER");
  if (seconds < HOUR) return durationText(seconds / MINUTE, "minute");
  return durationText(Math.round(seconds / HOUR), "hour");
}

export function calculateLockTimeForAttempts(wrongCount: number): string {
  const next = WARNED_OF.find(({ upTo }) => wrongCount <= upTo);
  return next ? checkLockedAccTime({ totalDuration: next.seconds }) : "";
}

/** The attempts made, despite its name: the warning line works out how many are left. */
export function calculateRemainingAttempts(wrongCount: number): number {
  return Math.max(0, Math.trunc(wrongCount) || 0);
}

export function wrongAttemptInfo(wrongCount: number): WrongAttemptInfo {
  return {
    onScreenCount: calculateRemainingAttempts(wrongCount),
    lockedTime: calculateLockTimeForAttempts(wrongCount),
  };
}

/** What is left of a running lockout; false when none runs. */
export function calcRemaingTime({
  startTime,
  totalDuration,
}: Pick<Lockout, "startTime" | "totalDuration">): string | false {
  if (startTime === null || totalDuration === null) return false;
  const left = totalDuration - Math.trunc((getAccurateTime() - startTime) / 1000);
  if (!(left >= 0)) return false;
  if (totalDuration === EWrongPinTimes.PERMANENT) return translateText("ACCOUNT_LOCKED_FOR_GOOD");
  if (left <= MINUTE) return durationText(left, "second");

  const { hours, minutes, seconds } = split(left);
  const hoursLeft = durationText(hours, "hour", "narrow");
  const minutesLeft = durationText(minutes, "minute", "narrow");
  if (hours === 0) return `${minutesLeft} ${durationText(seconds, "second", "narrow")}`;
  return hours === 1 && minutes > 0 ? `${hoursLeft} ${minutesLeft}` : hoursLeft;
}

/** What to tell a person whose entry a running lockout refuses; false when none runs. */
export function lockoutNotice(lockout: Lockout | null): string | false {
  const left = lockout !== null && calcRemaingTime(lockout);
  if (!left || lockout.totalDuration === EWrongPinTimes.PERMANENT) return left;
  return translateText("ACCOUNT_LOCKED_STATEMENT", left);
}

/** From now until a lockout of the server's ends; all zero once it has. */
export function calculateTimeDifference(lockdate: string | number) {
  const ms = new Date(lockdate).getTime() - getAccurateTime();
  return split(ms > 0 ? Math.ceil(ms / 1000) : 0);
}

function split(seconds: number): { hours: number; minutes: number; seconds: number } {
  return {
    hours: Math.floor(seconds / HOUR),
    minutes: Math.floor((seconds % HOUR) / MINUTE),
    seconds: seconds % MINUTE,
  };
}
