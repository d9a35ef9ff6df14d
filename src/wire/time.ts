/** Times that somebody else's clock has made. */

/** How far an honest clock may run ahead. Every phone sets its own by the server's. */
const LEEWAY_MS = 10_000;

/** Each device notes a call at a time of its own. */
export const CALL_TIMES_DIFFER_BY_MS = 10_000;

export const latestPlausible = (now: number): number => now + LEEWAY_MS;

export function isPlausible(time: number, now: number): boolean {
  return time <= latestPlausible(now);
}

/** `time`, or now if it can't have come yet. */
export function boundedTime(time: number, now: number): number {
  return isPlausible(time, now) ? time : now;
}

export const MINUTE_MS = 60_000;

/**
 * When a mute began: as it was chosen, though it may be told much later. No phone tells of one that has run out, so
 * that is the word of a wrong clock, and the mute begins now.
 */
export function muteBegun(chosenAt: number, minutes: number, now: number): number {
  const begunAt = boundedTime(chosenAt, now);
  return begunAt + minutes * MINUTE_MS > now ? begunAt : now;
}

/**
 * The id of what another notes in somebody's name: the server, or a phone after a call. What he sends himself never has a
 * fraction, so neither can take the other's place.
 */
export const idOfNote = (moment: string | number): string => `${Math.trunc(Number(moment))}.5`;

/** When a message was written. Its id says so, unless that is later than its bounded `time`. */
export function writtenAt({ created, time }: { created: string; time: string }): number {
  return Math.min(Number(created), Number(time));
}
