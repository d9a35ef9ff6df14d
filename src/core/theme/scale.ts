import { device } from "@/device";

/** The window height that sizes are given for. */
const BASE_HEIGHT = 812;

/** As they were at start; only `textScale` follows the window. */
export const { width, height } = device.display.getWindowSize();
export const StatusBarHeight = device.display.getInsets().top;

/** Widths are the same on every phone. */
export const scale = (size: number): number => size;

export const verticalScale = (size: number): number => (height / BASE_HEIGHT) * size;

export function moderateScale(size: number, factor = 0.5): number {
  return size + (scale(size) - size) * factor;
}

export function moderateScaleVertical(size: number, factor = 0.5): number {
  return size + (verticalScale(size) - size) * factor;
}

export function textScale(percent: number): number {
  const now = device.display.getWindowSize();
  const share = now.height / now.width > 1.8 ? 0.126 : 0.15;
  return Math.round((percent * now.height * share) / 100);
}
