/** Effects that work sample by sample. */
import { SAMPLE_RATE } from "./names";

export type Samples = Float32Array<ArrayBuffer>;
/** A slow one tells how far it is, from 0 to 1. */
export type Effect = (sound: Samples, onProgress: (share: number) => void) => Samples;

export const decibels = (level: number) => 10 ** (level / 20);

/** Before and after the sound there is silence. */
export const sampleAt = (sound: Samples, index: number) =>
  // Engines take a slow path for good once a read has gone past the end.
  index >= 0 && index < sound.length ? (sound[index] ?? 0) : 0;

export function samplesOf(length: number, valueAt: (index: number) => number): Samples {
  const sound = new Float32Array(Math.floor(length));
  for (let index = 0; index < sound.length; index++) sound[index] = valueAt(index);
  return sound;
}

export const hannWindow = (size: number) =>
  samplesOf(size, (index) => 0.5 - 0.5 * Math.cos((2 * Math.PI * index) / size));

function between(sound: Samples, position: number): number {
  const index = Math.floor(position);
  const share = position - index;
  return sampleAt(sound, index) * (1 - share) + sampleAt(sound, index + 1) * share;
}

const samplesIn = (ms: number) => (ms * SAMPLE_RATE) / 1000;

export function volume(factor: number): Effect {
  return (sound) => sound.map((value) => value * factor);
}

export const clip: Effect = (sound) => sound.map((value) => Math.max(-1, Math.min(1, value)));

/** Like a tape that runs faster: shorter and higher. */
export function tapeSpeed(factor: number): Effect {
  return (sound) => samplesOf(sound.length / factor, (index) => between(sound, index * factor));
}

/** A Butterworth filter of two poles. */
export function pass(side: "low" | "high", hertz: number): Effect {
  const angle = (2 * Math.PI * hertz) / SAMPLE_RATE;
  const [cos, alpha] = [Math.cos(angle), Math.sin(angle) / Math.SQRT2];
  const b1 = (side === "high" ? -1 - cos : 1 - cos) / (1 + alpha);
  const b0 = Math.abs(b1) / 2;
  const [a1, a2] = [(-2 * cos) / (1 + alpha), (1 - alpha) / (1 + alpha)];
  return (sound) => {
    let [z1, z2] = [0, 0];
    return sound.map((value) => {
      const result = b0 * value + z1;
      z1 = b1 * value - a1 * result + z2;
      z2 = b0 * value - a2 * result;
      return result;
    });
  };
}

interface Echo {
  gainIn: number;
  gainOut: number;
  delayMs: number;
  decay: number;
  /** A delay that sways makes the echo a second voice: a chorus. */
  sway?: { hertz: number; depthMs: number };
}

export function echo({ gainIn, gainOut, delayMs, decay, sway }: Echo): Effect {
  const { hertz = 0, depthMs = 0 } = sway ?? {};
  const delayAt = (index: number) =>
    samplesIn(
      delayMs + (depthMs / 2) * (1 + Math.sin((2 * Math.PI * hertz * index) / SAMPLE_RATE)),
    );
  return (sound) =>
    samplesOf(sound.length + samplesIn(delayMs), (index) => {
      const echoed = between(sound, index - delayAt(index));
      return (sampleAt(sound, index) * gainIn + echoed * decay) * gainOut;
    });
}

interface Compressor {
  threshold: number;
  ratio: number;
  attackMs: number;
  releaseMs: number;
}

export function compressor({ threshold, ratio, attackMs, releaseMs }: Compressor): Effect {
  const [attack, release] = [4 / samplesIn(attackMs), 4 / samplesIn(releaseMs)];
  return (sound) => {
    let power = 0;
    return sound.map((value) => {
      power += (value ** 2 - power) * (value ** 2 > power ? attack : release);
      const level = Math.sqrt(power);
      return level > threshold ? value * (threshold / level) ** (1 - 1 / ratio) : value;
    });
  };
}

/** Rounds to the steps of a logarithmic scale, and mixes that half and half with the sound. */
export function crusher(levelIn: number, levelOut: number, bits: number): Effect {
  const steps = Math.sqrt(2 ** bits);
  return (sound) =>
    sound.map((sample) => {
      const value = sample * levelIn;
      const stepped = Math.exp(Math.round(Math.log(Math.abs(value)) * steps) / steps);
      return ((value + Math.sign(value) * stepped) / 2) * levelOut;
    });
}
