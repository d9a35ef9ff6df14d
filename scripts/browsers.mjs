import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";

const NAMES = ["chromium", "chromium-browser", "google-chrome", "chrome.exe"];
const MAC_APPS = ["Chromium", "Google Chrome"];

/** @param {string} name */
const onPath = (name) =>
  (process.env.PATH ?? "").split(delimiter).map((folder) => join(folder, name));

/** @returns {string | undefined} the browser named in YARVO_CHROMIUM, else the first one found */
export function findChromium() {
  if (process.env.YARVO_CHROMIUM) return process.env.YARVO_CHROMIUM;
  return [
    ...NAMES.flatMap(onPath),
    ...MAC_APPS.map((name) => `/Applications/${name}.app/Contents/MacOS/${name}`),
  ].find((path) => existsSync(path));
}

/**
 * The same engine without the browser around it, where it is installed: it starts in a fifth of the time.
 * @returns {string | undefined}
 */
export function findLightChromium() {
  if (process.env.YARVO_CHROMIUM) return process.env.YARVO_CHROMIUM;
  return onPath("chromium-headless-shell").find((path) => existsSync(path)) ?? findChromium();
}

/** @returns {string | undefined} the browser named in YARVO_FIREFOX, else Debian's */
export function findFirefox() {
  return process.env.YARVO_FIREFOX || onPath("firefox-esr").find((path) => existsSync(path));
}

/** Elsewhere a machine without Firefox skips its tests. */
export const isFirefoxRequired = process.env.CI === "true";

export const HOW_TO_GET_FIREFOX =
  "Install it (on Debian: sudo apt-get install firefox-esr) or name its program in YARVO_FIREFOX.";
