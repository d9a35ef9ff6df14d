import { watchForJumps } from "@/wire/clockJumps";
import { EListners } from "../channels";
import { emitLocalEvent } from "../events";
import { globalState } from "../globalState";
import { prefs } from "../prefs";

/** Ids are times, compared as text: one with more or fewer digits has no place among them. */
export const isPossibleTime = (time: number) => time >= 1e12 && time < 1e13;

/** What took longer may have slept with the phone, or the clock was set meanwhile. */
const PROMPT_MS = 10_000;

const jumps = watchForJumps();

let isTold = false;

/** The server hasn't told the time promptly yet, or this device's clock may have been set since. */
export const isClockInDoubt = () => !isTold || jumps.hasJumped();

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
  globalState.timeOffsetInMiliSeconds = offset;
  prefs.timeOffsetInMiliSeconds.set(offset);
  prefs.lastServerTime.set(Math.trunc(serverTime));
  emitLocalEvent(EListners.serverTimeTold);
}
