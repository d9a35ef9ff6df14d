import busyTone from "@/assets/sounds/busy.mp3?no-inline";
import connectingTone from "@/assets/sounds/connecting.wav?no-inline";
import endTone from "@/assets/sounds/end.mp3?no-inline";
import ringbackTone from "@/assets/sounds/incallmanager_ringtone.mp3?no-inline";
import { currentUserNumber } from "@/core/account";
import { delay } from "@/core/async/deadline";
import { globalState } from "@/core/globalState";
import { RINGTONES } from "@/core/helpers/ringtones";
import { prefs } from "@/core/prefs";
import { device, type Playback } from "@/device";
import { ringtoneUrl } from "./ringtones";

const FULL_VOLUME = 1;
const RINGBACK_VOLUME = 0.1;
const CONNECTING_VOLUME = 0.2;
const CONNECTING_EVERY_MS = 1600;
const RINGTONE_VOLUME = 0.3;
const PAUSE_BEFORE_END_TONE_MS = 300;
const FADE_STEPS = 12;
const FADE_STEP_MS = 50;

let connecting: ReturnType<typeof setInterval> | undefined;
let ringback: Playback | undefined;
/** Held until it is stopped: a call that is announced again mustn't ring twice at once. */
let ringing: Playback | undefined;

/** What the caller hears until the other phone rings. A phone that is off never does. */
export function playConnectingSound(): void {
  if (connecting) return;
  const beep = () => device.sound.start(connectingTone, CONNECTING_VOLUME);
  connecting = setInterval(beep, CONNECTING_EVERY_MS);
  beep();
}

export function stopConnectingSound(): void {
  clearInterval(connecting);
  connecting = undefined;
}

/** What the caller hears while the other phone rings. */
export function playOutgoingRingBack(): void {
  if (ringback) return;
  const started = device.sound.start(ringbackTone, RINGBACK_VOLUME);
  ringback = started;
  void started.finished.then((isWhole) => {
    if (isWhole && ringback === started) ringback = undefined;
  });
}

export function stopOutgoingRingBack(): void {
  ringback?.stop();
  ringback = undefined;
}

export async function playEndBusySound(isBusy: boolean): Promise<void> {
  stopOutgoingRingBack();
  await delay(PAUSE_BEFORE_END_TONE_MS);
  if (!isBusy) device.vibration.smallVibrate("callEnded");
  device.sound.start(isBusy ? busyTone : endTone, FULL_VOLUME);
}

/** A ringtone is short, and rings until it is stopped. */
function ringWith(url: string): void {
  const started = device.sound.start(url, RINGTONE_VOLUME);
  ringing = started;
  void started.finished.then((isWhole) => isWhole && ringing === started && ringWith(url));
}

export function playIncomongRingBack(): void {
  if (globalState.isPlayingVoice || ringing) return;
  const own = prefs.ownCallSound.of(currentUserNumber()).get();
  const [usual] = RINGTONES;
  ringWith(ringtoneUrl(RINGTONES.find(({ file }) => file === own) ?? usual));
}

/** Resolves when the ringtone has faded out. The next one may start meanwhile. */
export async function stopIncomingRingBack(): Promise<void> {
  const fading = ringing;
  if (!fading) return;
  ringing = undefined;
  for (let step = 1; step <= FADE_STEPS; step++) {
    await delay(FADE_STEP_MS);
    fading.setVolume(RINGTONE_VOLUME * (1 - step / FADE_STEPS));
  }
  fading.stop();
}
