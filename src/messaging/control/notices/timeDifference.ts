const SECOND = 1000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

const LARGEST_FIRST = [
  ["years", 365 * DAY],
  ["months", 30 * DAY],
  ["days", DAY],
  ["hours", HOUR],
  ["minutes", MINUTE],
] as const;

/** "2 minutes ago", by the device's clock and always in English. */
export function timeDifference(time: number): string {
  const elapsed = Date.now() - time;
  const [unit, length] = LARGEST_FIRST.find(([, ms]) => elapsed >= ms) ?? ["seconds", SECOND];
  return `${Math.abs(Math.round(elapsed / length))} ${unit} ago`;
}
