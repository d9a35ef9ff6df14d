export const SECOND = 1000;
export const MINUTE = 60 * SECOND;
export const HOUR = 60 * MINUTE;
export const DAY = 24 * HOUR;

/** By UTC. */
export const startOfDay = () => Math.floor(Date.now() / DAY) * DAY;

/** Dates travel as UTC text; a moment that never was is the empty text. */
export function dateText(moment: number | null): string {
  return moment === null ? "" : new Date(moment).toISOString();
}
