import { currentUserNumber } from "../account";
import { globalState } from "../globalState";
import { prefs } from "../prefs";

const LOCAL_DATE_TIME = /^(\d\d)-(\d\d)-(\d{4}) (\d\d:\d\d:\d\d)$/;

function parseLocalDateTime(text: string): number {
  const parts = LOCAL_DATE_TIME.exec(text);
  if (!parts) return Number.NaN;
  const [, day, month, year, time] = parts;
  const date = new Date(`${year}-${month}-${day}T${time}`);
  // `Date` rolls the 31st of a short month over into the next.
  return date.getDate() === Number(day) ? date.getTime() : Number.NaN;
}

/** The server's time in milliseconds: now, or at a local "DD-MM-YYYY HH:mm:ss". */
export function getAccurateTime(localDateTime?: string): number {
  const deviceTime = localDateTime ? parseLocalDateTime(localDateTime) : Date.now();
  return Math.trunc(deviceTime + globalState.timeOffsetInMiliSeconds);
}

/** The server's time less the page's own timer, as the call began that runs now. */
let steadyFrom = 0;

/** To be called as a call begins to run, at `startedAt`. Before that, the page's timer may have stood for hours of sleep. */
export function beginSteadyTime(startedAt: number): void {
  steadyFrom = startedAt - performance.now();
}

/** The server's time for the length of a call that runs: no clock that is set meanwhile changes it. */
export const steadyTime = (): number => Math.trunc(steadyFrom + performance.now());

/**
 * How far a clock may fall back in one step. One that falls by more was far ahead, and stamps that
 * went on from there would stand last for hours.
 */
const MOST_AHEAD_MS = 5 * 60_000;

let lastStamp = 0;

/**
 * The server's time, made strictly rising even when the clock falls a little, since stamps serve as ids.
 * Those of a linked device are odd and the phone's even: what both write at once is two messages. A phone
 * that has lost its clock goes on from when it last heard of the server.
 */
export function getUniqueMessageTime(): number {
  const clock = getAccurateTime();
  const lastKnown = prefs.lastServerTime.get();
  const now = Math.max(clock, lastKnown);
  const next = lastStamp - now > MOST_AHEAD_MS ? now : Math.max(now, lastStamp + 1);
  const isLinked = prefs.IS_LINKED_DEVICE.of(currentUserNumber()).get();
  lastStamp = next + ((next + Number(isLinked)) % 2);
  // The next start would count up from the same moment once more.
  if (clock < lastKnown) prefs.lastServerTime.set(lastStamp + 1);
  return lastStamp;
}

/** Every later stamp is past `time`, should this clock lag behind the one that made it. */
export function keepStampsAfter(time: number): void {
  lastStamp = Math.max(lastStamp, Math.ceil(time));
}

export function formatUTCYYYYMMDD(time: number): string {
  return new Date(time).toISOString().slice(0, 10).replaceAll("-", "");
}
