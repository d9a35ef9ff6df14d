/** Effects that work on the frequencies of short, overlapping frames. */
import { decibels, type Effect, hannWindow, type Samples, sampleAt, samplesOf } from "./effects";

/** The Fourier transform, in place, for a size that is a power of two. */
function createTransform(size: number) {
  const cos = samplesOf(size, (index) => Math.cos((2 * Math.PI * index) / size));
  const sin = samplesOf(size, (index) => Math.sin((2 * Math.PI * index) / size));

  function swap(values: Samples, first: number, second: number): void {
    const held = sampleAt(values, first);
    values[first] = sampleAt(values, second);
    values[second] = held;
  }

  return (real: Samples, imaginary: Samples): void => {
    for (let index = 1, mirrored = 0; index < size; index++) {
      let bit = size >> 1;
      for (; mirrored & bit; bit >>= 1) mirrored ^= bit;
      mirrored ^= bit;
      if (index >= mirrored) continue;
      swap(real, index, mirrored);
      swap(imaginary, index, mirrored);
    }
    for (let half = 1; half < size; half *= 2) {
      for (let offset = 0; offset < half; offset++) {
        const c = sampleAt(cos, (offset * size) / half / 2);
        const s = sampleAt(sin, (offset * size) / half / 2);
        for (
          let low = offset, high = offset + half;
          low < size;
          low += 2 * half, high += 2 * half
        ) {
          const re = sampleAt(real, high) * c + sampleAt(imaginary, high) * s;
          const im = sampleAt(imaginary, high) * c - sampleAt(real, high) * s;
          real[high] = sampleAt(real, low) - re;
          imaginary[high] = sampleAt(imaginary, low) - im;
          real[low] = sampleAt(real, low) + re;
          imaginary[low] = sampleAt(imaginary, low) + im;
        }
      }
    }
  };
}

interface Frames {
  size: number;
  /** From 0 to 1. */
  overlap: number;
}

/** `change` rewrites one frequency of a frame in place. */
function perFrequency(
  { size, overlap }: Frames,
  change: (real: Samples, imaginary: Samples, bin: number) => void,
): Effect {
  return (sound, onProgress) => {
    const hop = Math.floor(size * (1 - overlap));
    const fade = hannWindow(size);
    const transform = createTransform(size);
    const [real, imaginary] = [new Float32Array(size), new Float32Array(size)];
    const result = new Float32Array(sound.length);
    // Twice for the mirrored half; the squared window's mean is 3/8.
    const scale = (2 * hop) / (size * size * 0.375);
    for (let start = hop - size; start < sound.length; start += hop) {
      onProgress(Math.max(0, start) / sound.length);
      for (let at = 0; at < size; at++) real[at] = sampleAt(sound, start + at) * sampleAt(fade, at);
      transform(real, imaginary.fill(0));
      for (let bin = 0; bin < size / 2; bin++) change(real, imaginary, bin);
      // With its halves exchanged, the transform runs backwards.
      transform(imaginary.fill(0, size / 2), real.fill(0, size / 2));
      for (let at = Math.max(0, -start); at < Math.min(size, sound.length - start); at++) {
        const added = sampleAt(real, at) * sampleAt(fade, at) * scale;
        result[start + at] = sampleAt(result, start + at) + added;
      }
    }
    return result;
  };
}

const powerOf = (real: Samples, imaginary: Samples, bin: number) =>
  sampleAt(real, bin) ** 2 + sampleAt(imaginary, bin) ** 2;

/** Each frequency keeps its strength and gets the angle that `phase` gives. */
export function rephase(frames: Frames, phase: () => number): Effect {
  return perFrequency(frames, (real, imaginary, bin) => {
    const strength = Math.sqrt(powerOf(real, imaginary, bin));
    const angle = phase();
    real[bin] = strength * Math.cos(angle);
    imaginary[bin] = strength * Math.sin(angle);
  });
}

const DENOISE_FRAMES = { size: 2048, overlap: 0.75 };
const MOST_REDUCTION = decibels(-12);

/** Turns down the frequencies that stand no higher than white noise of the level `floor`. */
export function denoise(floor: number): Effect {
  const noise = floor ** 2 * DENOISE_FRAMES.size * 0.375;
  return perFrequency(DENOISE_FRAMES, (real, imaginary, bin) => {
    const power = powerOf(real, imaginary, bin);
    const gain = Math.max(MOST_REDUCTION, power / (power + noise));
    real[bin] = sampleAt(real, bin) * gain;
    imaginary[bin] = sampleAt(imaginary, bin) * gain;
  });
}
