/*
 * Pins the bar's arithmetic: of 4 steps the first ends at 25, less the gap of 1.5 is 23.5, and
 * 23.5 points take 109,667 ms.
 */
import { expect, test } from "vitest";
import { AT_START, creepOn, valueAt } from "./creep";

test("the bar creeps towards the next step, and never back", () => {
  const first = creepOn(AT_START, 0, 4, 1000);
  expect(first).toEqual({ from: 0, to: 23.5, ms: 109_667, since: 1000 });
  expect(valueAt(first, 1000 + 109_667 / 2)).toBeCloseTo(11.75);
  // With 8 steps the next target is 12.5 - 1.5 = 11, which lies behind 23.5, so the bar stands
  // still.
  const late = creepOn(first, 0, 8, 200_000);
  expect(late).toMatchObject({ from: 23.5, to: 23.5 });
  expect(creepOn(late, 1, 4, 200_000)).toMatchObject({ from: 25, to: 48.5 });
  expect(creepOn(late, 4, 4, 200_000)).toMatchObject({ from: 100, to: 100, ms: 0 });
});
