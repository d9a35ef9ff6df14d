/*
 * Answers questions about the screen with fixed values; listeners for a resize are not called.
 */
import type { Display } from "../types";

export const memoryDisplay: Display = {
  getWindowSize: () => ({ width: 390, height: 844, pixelRatio: 3 }),
  getVisibleHeight: () => 844,
  onResize: () => () => {},
  getFontScale: () => 1,
  getInsets: () => ({ top: 0, left: 0, bottom: 0, right: 0 }),
};
