import { twoDigits } from "@/services/texts/formats";

/** "0:07", as a recorder counts and a message carries it. */
export function recordTimerOf(seconds: number): string {
  return `${Math.floor(seconds / 60)}:${twoDigits(seconds % 60)}`;
}

/** A sender's `voiceDuration` is "m:ss" or a number of seconds; anything else is 0. */
export function secondsOf(voiceDuration: unknown): number {
  if (typeof voiceDuration !== "string" && typeof voiceDuration !== "number") return 0;
  const parts = String(voiceDuration).split(":").map(Number);
  const seconds = parts.reduce((sum, part) => sum * 60 + part);
  return parts.length <= 2 && Number.isFinite(seconds) ? Math.max(0, seconds) : 0;
}
