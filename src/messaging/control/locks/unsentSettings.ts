import { prefs } from "@/core/prefs";
import { numberFrom } from "@/wire/fields";

/** What the account asks of its friends' phones about screenshots. */
const SCREENSHOT_SETTINGS = ["screenshotPolicy", "blockUponScreenshot"] as const;
export type ScreenshotSetting = (typeof SCREENSHOT_SETTINGS)[number];

export function isScreenshotSetting(name: unknown): name is ScreenshotSetting {
  return SCREENSHOT_SETTINGS.some((setting) => setting === name);
}

function isUnsent(name: string, account: string): boolean {
  return name in prefs.UNSENT_PROTECTIONS.of(account).get();
}

/** What was chosen here and hasn't reached the server outranks the server's copy of it. */
export function hasUnsentScreenshotSettings(account: string): boolean {
  return SCREENSHOT_SETTINGS.some((name) => isUnsent(name, account));
}

/** Whether this device has told the server of it since `time`, or is about to. */
export function isToldSince(time: number, name: ScreenshotSetting, account: string): boolean {
  const { [name]: sentAt } = prefs.SCREENSHOT_SETTINGS_SENT.of(account).get();
  return isUnsent(name, account) || numberFrom(sentAt) >= time;
}
