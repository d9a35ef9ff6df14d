/*
 * Plays taps with made-up times and places through takingAway, whose last noted press is shared by
 * all buttons.
 */
import type { MouseEvent } from "react";
import { expect, test, vi } from "vitest";
import { takingAway } from "./doubleTap";

test("the second of two taps, hasty or slow, doesn't press the next row's button, which has come to that place", () => {
  const press = (act: () => void, timeStamp: number, clientY: number) =>
    takingAway(act)({ timeStamp, clientX: 300, clientY } as MouseEvent);
  const unlock = { ines: vi.fn(), theo: vi.fn() };
  press(unlock.ines, 1000, 200);
  // These come 200 and 700 ms after the first tap and 3 pixels from it, within the limits of 800
  // ms and 40 pixels.
  for (const later of [1200, 1700]) press(unlock.theo, later, 203);
  expect(unlock.ines).toHaveBeenCalledOnce();
  expect(unlock.theo).not.toHaveBeenCalled();

  // 900 ms after the first tap. Ignored taps aren't noted, or the one at 1700 would block this one
  // too.
  press(unlock.theo, 1900, 203);
  expect(unlock.theo).toHaveBeenCalledOnce();
});
