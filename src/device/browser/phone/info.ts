import { clockFormatOf, languageOf, regionOf } from "../../shared/locale";
import type { DeviceInfo } from "../../types";

/** First match wins. A browser tells a page no more than the kind of machine it runs on. */
const MODELS: [RegExp, string][] = [
  [/iPhone OS ([\d_]+)/, "iPhone"],
  [/iPad.* OS ([\d_]+)/, "iPad"],
  [/Android ([\d.]+)/, "Android"],
  [/Windows NT ([\d.]+)/, "Windows"],
  [/Mac OS X ([\d_.]+)/, "Mac"],
  [/CrOS/, "ChromeOS"],
  [/Linux/, "Linux"],
];

const BROWSERS: [RegExp, string][] = [
  [/Edg\w*\//, "Edge"],
  [/Firefox\/|FxiOS\//, "Firefox"],
  [/Chrome\/|CriOS\//, "Chrome"],
  [/Safari\//, "Safari"],
];

export const darkScheme = () => matchMedia("(prefers-color-scheme: dark)");

/** Some systems report a language that isn't a valid tag, such as "en-US@posix". */
const localeTag = () =>
  /^[a-z]{2,3}(-[a-z]{4}\b)?(-[a-z]{2}\b)?/i.exec(navigator.language)?.[0] ?? "en";

export const systemLanguage = () => languageOf(localeTag());

export function createInfo(uniqueId: string): DeviceInfo {
  const { userAgent } = navigator;
  const [system, model = "Browser"] = MODELS.find(([sign]) => sign.test(userAgent)) ?? [];
  const browser = BROWSERS.find(([sign]) => sign.test(userAgent))?.[1];
  return {
    uniqueId,
    model,
    deviceName: browser ? `${browser} on ${model}` : model,
    osVersion: system?.exec(userAgent)?.[1]?.replaceAll("_", ".") ?? "",
    origin: location.origin,
    getDefaultLanguage: systemLanguage,
    getLocalRegion: () => regionOf(localeTag()),
    getSystemColorScheme: () => (darkScheme().matches ? "dark" : "light"),
    is24HourFormat: () => clockFormatOf(localeTag()),
  };
}
