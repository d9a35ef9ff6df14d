/*
 * Checks that a sender's duration becomes seconds, and that unreadable or negative values become 0
 * without throwing.
 */
import { expect, test } from "vitest";
import { secondsOf } from "./voiceTimes";

test.each([
  ["1:05", 65],
  [95, 95],
  ["7.5", 7.5],
  ["1:02:03", 0],
  ["long", 0],
  [-3, 0],
  [{ toString: null }, 0],
  [undefined, 0],
])("a sender's duration %j is %d seconds", (voiceDuration, seconds) => {
  expect(secondsOf(voiceDuration)).toBe(seconds);
});
