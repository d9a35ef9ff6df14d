import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";

const NAMES = ["chromium", "chromium-browser", "google-chrome", "chrome.exe"];
const MAC_APPS = ["Chromium", "Google Chrome"];

/** @returns {string | undefined} the browser named in YARVO_CHROMIUM, else the first one found */
export function findChromium() {
  if (process.env.YARVO_CHROMIUM) return process.env.YARVO_CHROMIUM;
  const folders = (process.env.PATH ?? "").split(delimiter);
  return [
    ...NAMES.flatMap((name) => folders.map((folder) => join(folder, name))),
    ...MAC_APPS.map((name) => `/Applications/${name}.app/Contents/MacOS/${name}`),
  ].find((path) => existsSync(path));
}
