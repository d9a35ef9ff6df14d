/*
 * Runs whole voices over a sine, mostly of 440 Hz, and measures length, pitch and loudness of what
 * comes out, so no stored recordings are needed. Silence goes through each voice too, and the
 * encoder's file is read back for its duration.
 */
import { ALL_FORMATS, BufferSource, Input } from "mediabunny";
import { expect, test } from "vitest";
import { type Samples, sampleAt, samplesOf } from "./effects";
import { encodeVoice } from "./encode";
import { SAMPLE_RATE, VoiceFiltersTypes } from "./names";
import { changeVoice } from "./voices";

const tone = (seconds: number, hertz = 440) =>
  samplesOf(
    seconds * SAMPLE_RATE,
    (at) => 0.1 * Math.sin((2 * Math.PI * hertz * at) / SAMPLE_RATE),
  );

/** Of the half second around the first half second's end. */
function measure(sound: Samples) {
  const part = sound.slice(SAMPLE_RATE / 4, (3 * SAMPLE_RATE) / 4);
  // Counts the steps from below zero to zero or above, one for each period of a plain tone. The
  // part is half a second long, so 220 of them mean 440 Hz, and a miscount by one shifts the
  // result by 2 Hz.
  const crossings = part.filter((value, at) => value < 0 && sampleAt(part, at + 1) >= 0).length;
  const power = part.reduce((sum, value) => sum + value ** 2, 0) / part.length;
  return { hertz: 2 * crossings, level: 10 * Math.log10(power) };
}

// The numbers follow from the voices' factors: Hacker lasts 2 / 0.8 / 1.2 + 0.06 = 2.14 s, and
// sounds at 440 * 0.8 = 352 Hz, as only `tapeSpeed` moves its pitch.
test.each([
  ["Speed Filter", 1, 440],
  ["Hacker Filter", 2.14, 352],
  ["Child Filter", 1.97, 744],
  ["Male Filter", 2, 330],
  ["Reverb Filter", 3.05, 440],
  ["Distorted Filter", 2, 440],
] as const)("%s makes two seconds at 440 Hz into %d s at %d Hz", (name, seconds, hertz) => {
  const changed = changeVoice(tone(2), name);
  expect(changed.length / SAMPLE_RATE).toBeCloseTo(seconds, 1);
  expect(Math.abs(measure(changed).hertz - hertz)).toBeLessThan(6);
});

test.each(["Robot Filter", "Whisper Filter"] as const)("%s keeps no trace of the pitch", (name) => {
  const original = tone(1);
  const changed = changeVoice(original, name);
  const { level } = measure(changed);
  const shared = measure(changed.map((value, at) => value - sampleAt(original, at))).level;
  expect(level).toBeGreaterThan(-40);
  // Two sounds that have nothing in common add up, even when one is taken from the other.
  const both = 10 * Math.log10(10 ** (level / 10) + 10 ** (measure(original).level / 10));
  expect(Math.abs(shared - both)).toBeLessThan(1);
});

test.each(Object.values(VoiceFiltersTypes))("%s leaves silence silent", (name) => {
  const changed = changeVoice(new Float32Array(SAMPLE_RATE / 10), name);
  expect(changed.every((value) => value === 0)).toBe(true);
});

test("without an encoder the sound is still written whole", async () => {
  const source = new BufferSource(await encodeVoice(tone(1.9)));
  expect(await new Input({ source, formats: ALL_FORMATS }).computeDuration()).toBeCloseTo(1.9, 2);
});
