/*
 * Checks how the server's time corrects this device's clock. A fake clock stands at or around
 * NOON, the offset is put straight into globalState, and then setClock or correctedTime runs
 * against both. The first table covers the new offset, the second the moment given to a stamp, and
 * the last test follows the doubt through a clock change.
 */
import { afterEach, expect, test, vi } from "vitest";
import { globalState } from "../globalState";
import { correctedTime, isClockInDoubt, setClock } from "./serverClock";

const NOON = Date.UTC(2030, 0, 1, 12);
const WEEK = 604_800_000;

afterEach(() => vi.useRealTimers());

// The server read its clock within the wait, so the offset must lie between serverTime - NOON and
// that plus the wait. In the first row this is -400 to 500, so a standing 0 stays; in the second
// it is minus a week to 0, so 20 falls to 0.
test.each([
  ["a right clock whose answer was slow", 0, NOON - 400, 900, 0],
  ["a right clock, and an answer that slept with the phone", 20, NOON - WEEK, WEEK, 0],
  ["a clock that runs a week ahead", 0, NOON - WEEK, 100, 100 - WEEK],
  ["a clock that runs a week behind", 0, NOON + WEEK, 100, WEEK],
  ["a clock that was set back while the server was asked", 0, NOON + WEEK, -WEEK, WEEK],
  ["a server without a time", 7, 0, 100, 7],
  ["one that is in 1970", 7, 86_400_000, 100, 7],
  ["one that is in 9999", 7, Date.UTC(9999, 0), 100, 7],
  ["one that gives no number", 7, Number.NaN, 100, 7],
])("%s", (_, standing, serverTime, waited, offset) => {
  vi.useFakeTimers({ now: NOON });
  globalState.timeOffsetInMiliSeconds = standing;
  setClock(serverTime, NOON - waited);
  expect(globalState.timeOffsetInMiliSeconds).toBe(offset);
});

const HOUR = 3_600_000;
const TYPED = NOON - HOUR;

test.each([
  { clock: "a right one", stamp: TYPED, time: TYPED },
  { clock: "a week ahead", stamp: TYPED + WEEK, offset: -WEEK, time: TYPED },
  { clock: "a week behind", stamp: TYPED - WEEK, offset: WEEK, time: TYPED },
  {
    clock: "a week behind, months ago",
    stamp: TYPED - 9 * WEEK,
    offset: WEEK,
    time: TYPED - 8 * WEEK,
  },
  {
    clock: "a week ahead, months ago",
    stamp: TYPED - 8 * WEEK,
    offset: -WEEK,
    time: TYPED - 8 * WEEK,
  },
  { clock: "right, and set ahead", stamp: TYPED, offset: -WEEK, time: TYPED },
  { clock: "right, and set back", stamp: TYPED, offset: WEEK, time: TYPED },
  { clock: "a week ahead, and set right", stamp: TYPED + WEEK, time: NOON },
  // No stamp lies before the server's last word.
  { clock: "lost", stamp: TYPED - HOUR, shown: 0, offset: TYPED, time: TYPED },
  { clock: "lost, and set right", stamp: TYPED - HOUR, shown: 0, time: TYPED - HOUR },
])(
  "a moment by this clock ($clock) is late by no more than that was wrong",
  ({ stamp, shown = stamp, offset = 0, time }) => {
    // The clock shows NOON less the offset, so adding the offset gives NOON in each row.
    vi.useFakeTimers({ now: NOON - offset });
    globalState.timeOffsetInMiliSeconds = offset;
    expect(correctedTime(stamp, shown)).toBe(time);
  },
);

test("a clock that is set is in doubt until the server has told the time promptly", () => {
  vi.useFakeTimers({ now: NOON });
  setClock(NOON, NOON);
  vi.advanceTimersByTime(WEEK);
  const doubts = [isClockInDoubt()];
  vi.setSystemTime(NOON);
  doubts.push(isClockInDoubt());
  // An answer that took 60 seconds still moves the offset, but it is over PROMPT_MS and leaves the
  // doubt.
  setClock(NOON + WEEK, NOON - 60_000);
  doubts.push(isClockInDoubt());
  setClock(NOON + WEEK, NOON - 100);
  doubts.push(isClockInDoubt());
  expect(doubts).toEqual([false, true, true, false]);
});
