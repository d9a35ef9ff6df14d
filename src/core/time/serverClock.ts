import { watchForJumps } from "@/wire/clockJumps";
import { numberFrom } from "@/wire/fields";
import { recordFrom } from "@/wire/json";
import { isPlausible } from "@/wire/time";
import { createKeyedQueue } from "../async/serial";
import { until } from "../async/until";
import { EListners } from "../channels";
import { emitLocalEvent, subscribeTo } from "../events";
import { globalState } from "../globalState";
import { prefs } from "../prefs";
import { getAccurateTime } from "./clock";

/** Ids are times, compared as text: one with more or fewer digits has no place among them. */
export const isPossibleTime = (time: number) => time >= 1e12 && time < 1e13;

/** What took longer may have slept with the phone, or the clock was set meanwhile. */
const PROMPT_MS = 10_000;

const jumps = watchForJumps();

let isTold = false;

/** The server hasn't told the time promptly yet, or this device's clock may have been set since. */
export const isClockInDoubt = () => !isTold || jumps.hasJumped();

const clockDoubt = {
  get: isClockInDoubt,
  subscribe: (listener: () => void) => subscribeTo(EListners.serverTimeTold, listener),
};

/** Resolves with whether the clock is certain, or has become so within that time. */
export const isClockCertainWithin = (ms: number): Promise<boolean> =>
  until(clockDoubt, (isInDoubt) => !isInDoubt, ms);

/** How long this device's clock ran behind at the most, and by how much. */
export interface Lag {
  since: number;
  until: number;
  by: number;
}

/** No stamp is mended for less. */
const LEAST_LAG_MS = 10_000;

function lagFrom(stored: unknown): Lag {
  const { since, until, by } = recordFrom(stored);
  return { since: numberFrom(since), until: numberFrom(until), by: numberFrom(by) };
}

const inTurn = createKeyedQueue();

/** Hands the lags that the server's word has ended to `mend`, until that has worked once, be it after a kill. */
export function mendLags(mend: (ended: readonly Lag[]) => Promise<void>): Promise<void> {
  return inTurn("lags", async () => {
    const ended = prefs.CLOCK_LAGS.get();
    if (ended.length === 0) return;
    await mend(ended.map(lagFrom));
    prefs.CLOCK_LAGS.set(prefs.CLOCK_LAGS.get().slice(ended.length));
  });
}

let correctedBy = 0;

/** By how much the server's word has put the clock back in this run, all in all; less than nothing if that was forward. */
export const clockWasAheadBy = () => correctedBy;

/**
 * When something happened that was stamped `stamp` as this device's own clock showed `shown`. Either the stamp was right, or
 * the clock was as wrong then as the server has found it since. Nobody can tell, since it may have been set in between. So
 * the later of the two counts that can have come by now: it is late by no more than the clock was wrong.
 */
export function correctedTime(stamp: number, shown: number): number {
  const now = getAccurateTime();
  const times = [stamp, shown + globalState.timeOffsetInMiliSeconds];
  const possible = times.filter((time) => isPlausible(time, now));
  return possible.length > 0 ? Math.max(...possible) : now;
}

/**
 * The server read its clock some time between `askedAt` and now. Within that the offset changes as
 * little as it can: measured anew it would be wrong by the delay, which sorts an answer before its
 * question, and after a phone's sleep may be days.
 */
export function setClock(serverTime: number, askedAt: number): void {
  if (!isPossibleTime(serverTime)) return;
  const least = serverTime - Date.now();
  const most = Math.max(least, serverTime - askedAt);
  if (most - least < PROMPT_MS) {
    isTold = true;
    jumps.trust();
  }
  const standing = globalState.timeOffsetInMiliSeconds;
  const offset = Math.trunc(Math.min(Math.max(standing, least), most));
  correctedBy += standing - offset;
  globalState.timeOffsetInMiliSeconds = offset;
  const by = offset - standing;
  if (by >= LEAST_LAG_MS) {
    const lag: Lag = { since: prefs.lastServerTime.get(), until: getAccurateTime(), by };
    prefs.CLOCK_LAGS.set([...prefs.CLOCK_LAGS.get(), lag]);
  }
  prefs.timeOffsetInMiliSeconds.set(offset);
  prefs.lastServerTime.set(Math.trunc(serverTime));
  emitLocalEvent(EListners.serverTimeTold);
}
