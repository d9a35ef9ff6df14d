import { prefs } from "@/core/prefs";
import { numberFrom } from "@/wire/fields";

/** What was chosen here and hasn't reached the server outranks the server's copy of it. */
export function hasUnsentScreenshotSettings(account: string): boolean {
  const unsent = prefs.UNSENT_PROTECTIONS.of(account).get();
  return "screenshotPolicy" in unsent || "blockUponScreenshot" in unsent;
}

/** Whether what another device told the server of at `toldAt` is older than what was chosen here. */
export function isScreenshotSettingOutdated(
  name: string,
  toldAt: number,
  account: string,
): boolean {
  const { [name]: sentAt } = prefs.SCREENSHOT_SETTINGS_SENT.of(account).get();
  return name in prefs.UNSENT_PROTECTIONS.of(account).get() || toldAt < numberFrom(sentAt);
}
