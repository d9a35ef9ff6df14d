/*
 * Checks in what order nested paths are served, and whose task is given up first.
 */
import { expect, test } from "vitest";
import { createWaitingLine } from "./waitingLine";

test("networks take turns, and so do the homes in each, however many names one has below", () => {
  const line = createWaitingLine<string>();
  for (const turn of [1, 2, 3]) line.add(["spam", "home 1", `eve ${turn}`], `eve ${turn}`);
  line.add(["spam", "home 2", "ben"], "ben");
  line.add(["farm", "home 3", "ada"], "ada");
  // Of those who have most waiting, Eve has most here.
  expect(line.takeFromLargest()).toBe("eve 3");
  // After `eve 1`, `spam` goes behind `farm` and `home 1` behind `home 2`, so Ada and Ben precede
  // `eve 2`.
  const served = Array.from({ length: 5 }, line.takeFirst);
  expect(served).toEqual(["eve 1", "ada", "ben", "eve 2", undefined]);
  expect(line.size()).toBe(0);
});
