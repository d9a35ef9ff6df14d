import { isRecord, parseJson } from "@/wire/json";
import { prefService } from "../prefs";

/** A preference as a whole number; absent or unreadable, the fallback. */
export function storedInteger(key: string, fallback: number): number {
  const value = Number.parseInt(prefService.getSetting(key), 10);
  return Number.isNaN(value) ? fallback : value;
}

export function storedRecord(key: string): Record<string, unknown> | undefined {
  const value = parseJson(prefService.getSetting(key));
  return isRecord(value) ? value : undefined;
}
