/*
 * Turns dotted version strings into plain numbers, to compare them or to store the app's own.
 * Sticker support is decided on the float form, while the stored current version is the digits
 * without dots, so "4.27.3" becomes 4273 there.
 */
import { prefs } from "@/core/prefs";
import { APP_VERSION } from "@/wire/version";

const STICKERS_SINCE = 5.14;

/** "4.27.3" is 4.273. Peers compare versions in this form, in which 4.3 ranks above 4.27. */
export function getFloatedAppVersion(version: string = APP_VERSION): number {
  const [major, ...rest] = version.split(".");
  return Number.parseFloat(`${major}.${rest.join("")}`);
}

export function hasSupportForStickers(version?: string): boolean {
  return getFloatedAppVersion(version) >= STICKERS_SINCE;
}

export function getIntAppVersion(): string {
  return APP_VERSION.replaceAll(".", "");
}

export function getCurrentAppVersion(key: "CURRENT_APP_VERSION" | "WHATS_NEW_VERSION"): number {
  return prefs[key].get();
}

export function setCurrentAppVersion(): void {
  prefs.CURRENT_APP_VERSION.set(Number(getIntAppVersion()));
}
