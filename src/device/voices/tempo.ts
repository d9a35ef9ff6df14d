import { type Effect, hannWindow, type Samples, sampleAt } from "./effects";

/** 32 ms: a few periods of the deepest voice. */
const PIECE = 1536;
const HOP = PIECE / 2;
const SEARCH = 400;

/** The place near `aim` that sounds most like the one at `model`. A coarse look is enough. */
function bestMatch(sound: Samples, model: number, aim: number): number {
  let [best, bestScore] = [aim, Number.NEGATIVE_INFINITY];
  for (let start = Math.max(0, aim - SEARCH); start <= aim + SEARCH; start += 2) {
    let [likeness, energy] = [0, 1e-9];
    for (let offset = 0; offset < HOP; offset += 4) {
      const value = sampleAt(sound, start + offset);
      likeness += value * sampleAt(sound, model + offset);
      energy += value * value;
    }
    const score = likeness / Math.sqrt(energy);
    if (score > bestScore) [best, bestScore] = [start, score];
  }
  return best;
}

/** Faster or slower at the same pitch: overlapping pieces, each cut where it continues the last. */
export function tempo(factor: number): Effect {
  return (sound, onProgress) => {
    const fade = hannWindow(PIECE);
    const result = new Float32Array(Math.floor(sound.length / factor));
    let from = 0;
    for (let to = 0; to < result.length; to += HOP) {
      onProgress(to / result.length);
      if (to > 0) from = bestMatch(sound, from + HOP, Math.round(to * factor));
      for (let offset = 0; offset < Math.min(PIECE, result.length - to); offset++) {
        const added = sampleAt(sound, from + offset) * sampleAt(fade, offset);
        result[to + offset] = sampleAt(result, to + offset) + added;
      }
    }
    return result;
  };
}
