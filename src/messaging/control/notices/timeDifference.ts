/*
 * Words the age of a moment in the largest unit that fits into it whole.
 */
import { agoText } from "@/core/texts";
import { getAccurateTime } from "@/core/time/clock";

const SECOND = 1000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

const LARGEST_FIRST = [
  ["year", 365 * DAY],
  ["month", 30 * DAY],
  ["day", DAY],
  ["hour", HOUR],
  ["minute", MINUTE],
] as const;

/** "2 minutes ago". */
export function timeDifference(time: number): string {
  const elapsed = getAccurateTime() - time;
  // A time still ahead gives a negative elapsed, which fits no unit and falls to seconds: -120,000
  // reads as 120.
  const [unit, length] =
    LARGEST_FIRST.find(([, ms]) => elapsed >= ms) ?? (["second", SECOND] as const);
  return agoText(Math.abs(Math.round(elapsed / length)), unit);
}
