import { durationText, translateText } from "@/core/texts";

/** How long the server keeps something, in words. */
export function timeLimitText(hours: number): string {
  if (!Number.isFinite(hours)) return translateText("UNTIL_DELIVERED");
  return durationText(hours / 24, "day");
}
