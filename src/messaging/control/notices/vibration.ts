import { globalState } from "@/core/globalState";
import { device } from "@/device";

export const SHAKING_HEAD = "\u{1FAE8}";

/** Vibrates at most once in each cooldown, however many such emoji are sent. */
export function vibrateOnShakeHeadEmoji(): void {
  const now = Date.now();
  const since = now - (globalState.shakeHeadEmojiLastVibrationTime ?? 0);
  if (since < globalState.shakeHeadEmojiVibrationCooldownTime) return;
  globalState.shakeHeadEmojiLastVibrationTime = now;
  device.vibration.smallVibrate("doubleKeyTap");
}
