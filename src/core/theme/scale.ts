import { device } from "@/device";

/** As they were at start; only `textScale` follows the window. */
export const { width, height } = device.display.getWindowSize();
export const StatusBarHeight = device.display.getInsets().top;

/** Widths are the same on every phone. */
export const scale = (size: number): number => size;
