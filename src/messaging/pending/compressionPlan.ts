import type { CompressionPlan, VideoFacts } from "../engines";

export const MEGABYTE = 1024 * 1024;

const SMALL_BELOW = 7 * MEGABYTE;
/** A video that is lean already is left alone up to a larger size. */
const LEAN = { sizeBelow: 15 * MEGABYTE, bitrateBelow: 2_500_000 };
const LONGEST_SIDE = 1280;

const TARGET_BITRATES = [
  { upToSide: 720, bitrate: 3_000_000 },
  { upToSide: 1080, bitrate: 5_000_000 },
  { upToSide: 1920, bitrate: 8_000_000 },
];
const HIGHEST_BITRATE = 14_000_000;

/** Null when the video is sent as it is. */
export function planCompression(video: VideoFacts): CompressionPlan | null {
  const { width, height, size, duration } = video;
  const measured = duration > 0 ? (size * 8) / (duration / 1000) : 0;
  const isLean = measured > 0 && measured < LEAN.bitrateBelow && size < LEAN.sizeBelow;
  if (size < SMALL_BELOW || isLean) return null;

  const side = Math.max(width, height);
  const target = TARGET_BITRATES.find((row) => side <= row.upToSide)?.bitrate ?? HIGHEST_BITRATE;
  return {
    maxSize: Math.min(side, LONGEST_SIDE),
    bitrate: Math.round(measured > 0 ? Math.min(0.8 * measured, target) : 0.7 * target),
  };
}
