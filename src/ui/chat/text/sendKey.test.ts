/*
 * Checks that the height left to the page tells an iPad's on-screen keyboard from a real one,
 * whichever way the iPad is held.
 */
import { expect, test, vi } from "vitest";
import { isFromScreenKeyboard } from "./sendKey";

// The iPad's screen is 820 by 1180 however it is held.
test.each([
  ["upright, on the glass", "portrait-primary", 760, true],
  ["upright, on its own keyboard", "portrait-primary", 1100, false],
  ["on its side, on the glass", "landscape-primary", 390, true],
  ["on its side, on its own keyboard", "landscape-primary", 740, false],
  ["upright, before iOS 16.4", undefined, 760, true],
])("Enter on an iPad that is held %s", (_, type, height, isOnScreen) => {
  // Upright the limit is 0.7 * 1180 = 826, so 760 is below it and 1100 above. On its side it is
  // 0.7 * 820 = 574, so 740 counts as a real keyboard, though it would fall below the upright
  // limit.
  vi.stubGlobal("screen", { width: 820, height: 1180, orientation: type && { type } });
  vi.stubGlobal("visualViewport", { height });
  vi.stubGlobal("matchMedia", () => ({ matches: true }));
  expect(isFromScreenKeyboard({ code: "Enter" })).toBe(isOnScreen);
});
