/** Nothing in the app calls these. They are part of what this room offers. */

import callEndSound from "@/assets/sounds/end_call.mp3?no-inline";
import { globalState } from "@/core/globalState";
import { device } from "@/device";

const FULL_VOLUME = 1;

export function playCallEndSound(): void {
  if (!globalState.isPlayingVoice) device.sound.start(callEndSound, FULL_VOLUME);
}
