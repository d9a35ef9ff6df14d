import receivedSound from "@/assets/sounds/incoming_ding.mp3?no-inline";
import reactionSound from "@/assets/sounds/message_react.mp3?no-inline";
import sentSound from "@/assets/sounds/outgoing.mp3?no-inline";
import screenshotSound from "@/assets/sounds/snapShot.mp3?no-inline";
import { mayShowChats } from "@/core/appLock";
import { inBackground } from "@/core/debugLog";
import { globalState } from "@/core/globalState";
import { device } from "@/device";
import { chosenTone } from "./tones";

const NOTICE_VOLUME = 0.3;

/** No other sound plays over a voice note. */
function play(url: string, volume?: number): void {
  if (globalState.isVoicePlaying || globalState.isPlayingVoice) return;
  inBackground("Playing a sound", device.sound.play(url, volume));
}

export const playIncomingInAppSound = () => play(chosenTone()?.url ?? "", NOTICE_VOLUME);
export const playIncomingInAppReactionSound = () => play(reactionSound, NOTICE_VOLUME);
export const playIncomingInAppScreenShotSound = () => play(screenshotSound, NOTICE_VOLUME);

/** A message arrived in the open chat. */
export const playIncomingSound = () => play(receivedSound);
/** A message was sent. A photo takes its time, and by then the phone may be locked, or show a decoy's empty app. */
export function playOutGoingSound(): void {
  if (mayShowChats()) play(sentSound);
}
