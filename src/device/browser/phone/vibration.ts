import type { Vibration, VibrationKind } from "../../types";

const PATTERNS_MS: Record<VibrationKind, number[]> = {
  keyTap: [10],
  doubleKeyTap: [10, 80, 10],
  callEnded: [1000],
  // As long as any call rings.
  incomingCall: Array.from({ length: 116 }, () => 1000),
};

function vibrate(kind: VibrationKind): void {
  // Before the first touch the browser refuses, and complains in the console.
  if (navigator.userActivation?.hasBeenActive) navigator.vibrate?.(PATTERNS_MS[kind]);
}

export const vibration: Vibration = {
  smallVibrate: vibrate,
  smallVibrateHeptic: vibrate,
  stop: () => void (navigator.userActivation?.hasBeenActive && navigator.vibrate?.(0)),
};
