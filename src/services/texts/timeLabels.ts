import dayjs, { type Dayjs } from "dayjs";
import { globalState } from "@/core/globalState";
import { dateText, translateText } from "@/core/texts";
import { getAccurateTime } from "@/core/time/clock";

/** Milliseconds since 1970. */
export type Time = number | string;

export const TWELVE_HOURS = "h:mm A";
export const WEEKDAYS = [
  "SUNDAY",
  "MONDAY",
  "TUESDAY",
  "WEDNESDAY",
  "THURSDAY",
  "FRIDAY",
  "SATURDAY",
] as const;

export const local = (time: Time) => dayjs(Number(time));
const timeOfDay = (moment: Dayjs) => moment.format(globalState.timeFormat.timeFormat);
const weekday = (moment: Dayjs) => translateText(WEEKDAYS[moment.day()]);

function daysAgo(moment: Dayjs, now: Dayjs): number {
  // A day may begin at one o'clock, or have 25 hours.
  return Math.round(now.startOf("day").diff(moment.startOf("day"), "day", true));
}

function dayLabel(moment: Dayjs, forToday: string): string {
  const days = daysAgo(moment, dayjs(getAccurateTime()));
  if (days === 0) return forToday;
  if (days === 1) return translateText("YESTERDAY");
  if (days > 1 && days < WEEKDAYS.length) return weekday(moment);
  return moment.format(globalState.timeFormat.timeZone.replace("yy", "YY"));
}

/** The time of day for today, then "Yesterday", the weekday for a week, and after that the date. */
export function returnTimeFormat(time: Time, showToday = false, timeOnly = false): string {
  const moment = local(time);
  if (timeOnly) return timeOfDay(moment);
  return dayLabel(moment, showToday ? translateText("TODAY") : timeOfDay(moment));
}

export const returnTimeDaySeperator = returnTimeFormat;

export function chatListTime(time: Time): string {
  return returnTimeFormat(time);
}

export function formatReactionDateTime(time: Time): string {
  return `${returnTimeFormat(time, true)} ${timeOfDay(local(time))}`;
}

/** The date in full, whatever day it was, and the time. */
export const fullTimeLabel = (time: number): string =>
  `${dateText(time)}, ${timeOfDay(local(time))}`;

/** Weeks run from Sunday to Saturday. */
export function getLastSeenTimeFormat(time: Time): string {
  const [moment, now] = [local(time), dayjs(getAccurateTime())];
  const clock = moment.format(TWELVE_HOURS);
  const days = daysAgo(moment, now);
  if (days === 0) return clock;
  if (days === 1) return `${translateText("YESTERDAY")} ${clock}`;
  if (moment.isSame(now, "week")) return `${weekday(moment)} ${clock}`;
  return `${moment.format(moment.isSame(now, "year") ? "MM/DD" : "MM/DD/YY")} ${clock}`;
}
