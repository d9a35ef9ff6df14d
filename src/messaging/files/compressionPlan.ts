import { MEGABYTE } from "@/core/helpers/files";
import type { CompressionPlan, VideoFacts } from "@/device";

const SMALL_BELOW = 7 * MEGABYTE;
/** A video that is lean already is left alone up to a larger size. */
const LEAN = { sizeBelow: 15 * MEGABYTE, bitrateBelow: 2_500_000 };

const BITRATE_CAPS = [
  { upToSide: 720, standard: 3_000_000, high: 3_000_000 },
  { upToSide: 1080, standard: 5_000_000, high: 5_000_000 },
  { upToSide: 1920, standard: 5_000_000, high: 8_000_000 },
];
const HIGHEST_BITRATE = 14_000_000;
/** Of the measured bitrate. A small video is only rewritten from HEVC, which needs less than H.264. */
const SHARE_KEPT = { large: 0.8, small: 1.5 };
const LONGEST_SIDE = { standard: 1280, high: 1920 };
const FIXED = { maxSize: 960, bitrate: 2_000_000 };

/** Null when the video is sent as it is. */
export function planCompression(
  { width, height, size, duration, isHevc }: VideoFacts,
  profile: "standard" | "high" | "fixed" = "standard",
): CompressionPlan | null {
  const measured = duration > 0 ? (size * 8) / (duration / 1000) : 0;
  const isLean = measured > 0 && measured < LEAN.bitrateBelow && size < LEAN.sizeBelow;
  const isSmall = size < SMALL_BELOW || isLean;
  // The friend's browser may not play HEVC, so that is rewritten at any size.
  if (isSmall && !isHevc) return null;
  if (profile === "fixed") return FIXED;

  const side = Math.max(width, height);
  const cap = BITRATE_CAPS.find((row) => side <= row.upToSide)?.[profile] ?? HIGHEST_BITRATE;
  const wanted = measured * SHARE_KEPT[isSmall ? "small" : "large"];
  return {
    maxSize: Math.min(side, LONGEST_SIDE[profile]),
    bitrate: Math.round(measured > 0 ? Math.min(wanted, cap) : 0.7 * cap),
  };
}
