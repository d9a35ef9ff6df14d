import type { MouseEvent } from "react";
import { expect, test, vi } from "vitest";
import { unlessSecondTap } from "./doubleTap";

test("a hasty second tap doesn't press the next row's button, which has come to that place", () => {
  const press = (act: () => void, timeStamp: number, clientY: number) =>
    unlessSecondTap(act)({ timeStamp, clientX: 300, clientY } as MouseEvent);
  const unlock = { ines: vi.fn(), theo: vi.fn() };
  press(unlock.ines, 1000, 200);
  press(unlock.theo, 1200, 203);
  expect(unlock.ines).toHaveBeenCalledOnce();
  expect(unlock.theo).not.toHaveBeenCalled();

  press(unlock.theo, 1900, 203);
  expect(unlock.theo).toHaveBeenCalledOnce();
});
