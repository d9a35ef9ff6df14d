import { currentUserNumber } from "@/core/account";
import { deleteOldLogs, logPrefix, tolerate } from "@/core/debugLog";
import { device } from "@/device";

export interface LogFile {
  name: string;
  path: string;
  size: number;
}

/** The account's own logs, newest first, after the old ones were removed. */
export async function fetchLogFiles(): Promise<LogFile[]> {
  await tolerate("Removing old logs", deleteOldLogs());
  const entries = await device.files.list(device.files.folders.documents);
  const own = entries.filter(({ name }) => name.startsWith(logPrefix(currentUserNumber())));
  // Each log's name ends in its day.
  return own.toSorted((one, other) => other.name.localeCompare(one.name));
}

const KILO = 1000;

/** A megabyte has a thousand kilobytes here, and each of those 1,024 bytes. */
export function sizeInWords(bytes: number): string {
  const kilobytes = bytes / 1024;
  if (kilobytes < KILO) return `${kilobytes.toFixed(2)} KB`;
  const megabytes = kilobytes / KILO;
  return megabytes < KILO ? `${megabytes.toFixed(2)} MB` : `${(megabytes / KILO).toFixed(2)} GB`;
}

/** The day in the file's name, the same in every time zone. */
export function dayOf(name: string): string {
  const [, year = "", month = "", day = ""] = /_(\d{4})(\d{2})(\d{2})\./.exec(name) ?? [];
  const date = new Date(Date.UTC(Number(year), Number(month) - 1, Number(day)));
  return date.toLocaleDateString("en-US", {
    timeZone: "UTC",
    year: "numeric",
    month: "long",
    day: "2-digit",
  });
}
