import { device } from "@/device";
import { globalState } from "../globalState";

/** A bottom inset above this is a bar of buttons; below it, the handle for gestures. */
const GESTURE_HANDLE_LIMIT = 35;
const BASE_WINDOW_WIDTH = 320;

export function useNavigationBarHeight(): number {
  const { bottom } = globalState.defaultInsets;
  return bottom > GESTURE_HANDLE_LIMIT ? bottom : 0;
}

export function useIsGestureNavigation(): boolean {
  return globalState.defaultInsets.bottom < GESTURE_HANDLE_LIMIT;
}

/** A font size that grows with the window's width. */
export function normalizeFont(size: number): number {
  const { width, pixelRatio } = device.display.getWindowSize();
  const inDevicePixels = Math.round((size * width * pixelRatio) / BASE_WINDOW_WIDTH);
  return Math.round(inDevicePixels / pixelRatio) - 2;
}
