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

/** For an account whose people leave this phone: sent now, the empty lists would replace the server's. */
export function forgetUnsentScreenshotSettings(account: string): void {
  const unsent = prefs.UNSENT_PROTECTIONS.of(account);
  if (!hasUnsentScreenshotSettings(account)) return;
  const kept = Object.entries(unsent.get()).filter(([name]) => !isScreenshotSetting(name));
  unsent.set(Object.fromEntries(kept));
}

/**
 * Whether this device has told friends of any of these settings since `time`, or is about to: each
 * time they hear what all settings together mean.
 */
export function hasToldSince(time: number, account: string): boolean {
  const sent = Object.values(prefs.SCREENSHOT_SETTINGS_SENT.of(account).get());
  const isAboutTo = hasUnsentScreenshotSettings(account) || isUnsent("chatLocks", account);
  return isAboutTo || sent.some((at) => numberFrom(at) >= time);
}
