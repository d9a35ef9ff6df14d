import { countText } from "@/core/texts";

const SIZE_UNITS = ["B", "KB", "MB", "GB"];

/** The whole part, with a leading zero below ten. */
export function twoDigits(value: number): string {
  return String(Math.floor(value)).padStart(2, "0");
}

/** "07:05". The minutes go on past an hour. */
export function minutesAndSeconds(seconds: number): string {
  return `${twoDigits(seconds / 60)}:${twoDigits(seconds % 60)}`;
}

export function formatFileSize(bytes: number): string {
  const step = Math.max(
    0,
    SIZE_UNITS.findLastIndex((_, power) => bytes >= 1024 ** power),
  );
  return `${countText(Number((bytes / 1024 ** step).toFixed(1)))} ${SIZE_UNITS[step]}`;
}

/** Masks all but that many characters at the start and at the end. */
export function censor(
  text: string,
  { leading, trailing, mask = "*" }: { leading: number; trailing: number; mask?: string },
): string {
  return [...text]
    .map((character, at, all) => (at < leading || at >= all.length - trailing ? character : mask))
    .join("");
}
