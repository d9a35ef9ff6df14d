import { translateText } from "@/core/texts";

/** How long the server keeps something, in words. */
export function timeLimitText(hours: number): string {
  if (!Number.isFinite(hours)) return translateText("UNTIL_DELIVERED");
  return translateText("LIMIT_IN_DAYS", hours / 24);
}
