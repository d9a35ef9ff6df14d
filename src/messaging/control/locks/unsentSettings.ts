import { prefs } from "@/core/prefs";

/** What was chosen here and hasn't reached the server outranks the server's copy of it. */
export function hasUnsentScreenshotSettings(account: string): boolean {
  const unsent = prefs.UNSENT_PROTECTIONS.of(account).get();
  return "screenshotPolicy" in unsent || "blockUponScreenshot" in unsent;
}
