import type { DeviceInfo } from "../types";

const DATE_LETTERS: Record<string, string> = { day: "dd", month: "MM", year: "yyyy" };

/** The bare language, except that Chinese is "zhs" or "zht" by its script. */
export function languageOf(tag: string): string {
  const locale = new Intl.Locale(tag);
  if (locale.language !== "zh") return locale.language;
  return locale.maximize().script === "Hant" ? "zht" : "zhs";
}

/** To look up the likely one takes a cheap phone a sixth of a second, and most tags name theirs. */
export function regionOf(tag: string): string {
  const locale = new Intl.Locale(tag);
  return locale.region ?? locale.maximize().region ?? "";
}

export function clockFormatOf(tag: string): ReturnType<DeviceInfo["is24HourFormat"]> {
  const { hour12 } = new Intl.DateTimeFormat(tag, { hour: "numeric" }).resolvedOptions();
  const parts = new Intl.DateTimeFormat(tag).formatToParts(0);
  return {
    timeFormat: !hour12,
    timeZone: parts.flatMap(({ type }) => DATE_LETTERS[type] ?? []).join("/"),
  };
}
