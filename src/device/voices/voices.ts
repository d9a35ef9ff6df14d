/*
 * Runs a sound through the chain of effects that belongs to a voice, each effect taking what the
 * one before gave back. The effects return new arrays, so the caller's sound stays as it was.
 * Clipping comes last, to bring louder results back within -1 to 1.
 */
import {
  clip,
  compressor,
  crusher,
  decibels,
  type Effect,
  echo,
  pass,
  type Samples,
  tapeSpeed,
  volume,
} from "./effects";
import { SAMPLE_RATE, type VoiceFilterName, VoiceFiltersTypes } from "./names";
import { denoise, rephase } from "./spectrum";
import { tempo } from "./tempo";

/**
 * Built once and used for every sound, which works because an effect's running state starts anew
 * with each sound. `tapeSpeed` moves pitch and length, `tempo` only length: 3/4 and then 4/3 lower
 * the pitch by a quarter and restore the length.
 */
const VOICES: Record<VoiceFilterName, readonly Effect[]> = {
  [VoiceFiltersTypes.Speed_Filter]: [tempo(2)],
  [VoiceFiltersTypes.Hacker_Filter]: [
    tapeSpeed(0.8),
    tempo(1.2),
    echo({ gainIn: 0.8, gainOut: 0.88, delayMs: 60, decay: 0.4 }),
    pass("low", 800),
    volume(decibels(10)),
  ],
  [VoiceFiltersTypes.Whisper_Filter]: [
    rephase({ size: 256, overlap: 0.9 }, () => Math.random() * 2 * Math.PI),
    // Frames of random phase partly cancel each other, by some 4 dB.
    volume(0.6 * decibels(4)),
    pass("high", 400),
    pass("low", 2600),
    denoise(decibels(-30)),
    compressor({ threshold: decibels(-25), ratio: 3, attackMs: 200, releaseMs: 1000 }),
    volume(1.15),
  ],
  [VoiceFiltersTypes.Robot_Filter]: [
    rephase({ size: 512, overlap: 0.75 }, () => Math.PI / 2 - 1.5),
    volume(decibels(10)),
  ],
  [VoiceFiltersTypes.Distorted_Filter]: [crusher(8, 18, 8)],
  [VoiceFiltersTypes.Child_Filter]: [tapeSpeed((1.4 * 58_000) / SAMPLE_RATE), tempo(0.6)],
  [VoiceFiltersTypes.Reverb_Filter]: [
    echo({ gainIn: 0.8, gainOut: 0.9, delayMs: 1000, decay: 0.3 }),
    echo({ gainIn: 0.6, gainOut: 0.9, delayMs: 50, decay: 0.4, sway: { hertz: 0.25, depthMs: 2 } }),
    pass("low", 800),
    volume(1.5),
  ],
  [VoiceFiltersTypes.Male_Filter]: [tapeSpeed(3 / 4), tempo(4 / 3)],
};

export function changeVoice(
  sound: Samples,
  name: VoiceFilterName,
  onProgress: (share: number) => void = () => {},
): Samples {
  let told = 0;
  return [...VOICES[name], clip].reduce(
    (changed, effect, step, { length }) =>
      effect(changed, (share) => {
        // Each step counts as an equal part, clipping included. Hacker has six, so halfway through
        // its `tempo`, at step 1, this gives floor(100 * 1.5 / 6) = 25.
        const percent = Math.floor((100 * (step + share)) / length);
        if (percent > told) onProgress(percent / 100);
        told = percent;
      }),
    sound,
  );
}
