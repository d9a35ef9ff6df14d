/*
 * Checks where the call's box comes to rest and how it is kept inside its area, with numbers small
 * enough to work out by hand.
 */
import { expect, test } from "vitest";
import { type Area, AT_REST, keepInside, placeOf, restFrom } from "./boxPlace";

/** The box is 30 by 100 here, and moves between 10 and 60 across, 50 and 200 down. */
const area: Area = { width: 100, height: 400, top: 50, bottom: 100 };
const BOTTOM = Number.POSITIVE_INFINITY;

// Half the box is 15 wide, so at x 35 its middle is exactly 50 and no longer counts as left. The
// bottom zone starts beyond 200 - 60 = 140, which y 150 passes.
test.each([
  ["a slow drag ends at the nearer edge", { x: 20, y: 90 }, 100, { side: "left", y: 90 }],
  ["the middle belongs to the right", { x: 35, y: 90 }, 0, { side: "right", y: 90 }],
  ["a fling decides by its direction", { x: 50, y: 90 }, -600, { side: "left", y: 90 }],
  ["near the bottom it stays at the bottom", { x: 50, y: 150 }, 0, { side: "right", y: BOTTOM }],
])("%s", (_, at, speed, rest) => {
  expect(restFrom(at, speed, area)).toEqual(rest);
});

test("it stays inside, gives way to a keyboard, and comes back", () => {
  expect(keepInside({ x: -40, y: 900 }, area)).toEqual({ x: 10, y: 200 });
  const rest = { side: "left", y: 130 } as const;
  // At this height the box is 65 high and can go no lower than 260 - 100 - 65 = 95. The rest keeps
  // its 130, so the full height brings it back there.
  const withKeyboard = { ...area, height: 260 };
  expect(placeOf(rest, withKeyboard).y).toBeLessThan(130);
  expect(placeOf(rest, area)).toEqual({ x: 10, y: 130 });
  expect(placeOf(AT_REST, area)).toEqual({ x: 60, y: 200 });
});
