import { english, locales, type TextKey } from "@/assets/locales";
import { format } from "./helpers/text";
import { prefService } from "./prefs";

export type { TextKey };

type TextValue = string | number | undefined;

/** Fixed for the run: the language screen stores its choice and restarts the app. */
export const language = prefService.getDefaultLanguage();

const table = locales[language];

export function translateText(key: TextKey, ...values: TextValue[]): string {
  return format(table?.[key] ?? english[key], ...values);
}

function isTextKey(key: string): key is TextKey {
  return Object.hasOwn(english, key);
}

/**
 * For keys that are only known at run time, in any case: a server's status code, a weekday.
 * `undefined` when there is no such text, so that the caller chooses what a person reads instead.
 */
export function findText(computedKey: unknown, ...values: TextValue[]): string | undefined {
  const key = String(computedKey).toUpperCase();
  return isTextKey(key) ? translateText(key, ...values) : undefined;
}
