import type { TextKey, TextTable } from "@/assets/locales";
import { atStart } from "@/assets/locales/en/atStart";
import { languageTag, loadedLocale } from "@/assets/locales/languages";
import { format, RUNS_LEFT } from "./helpers/text";

export type { TextKey };

type TextValue = string | number | undefined;

/** Fixed for the run: the language screen stores its choice and restarts the app. */
export const { code: language, table } = loadedLocale();

/** In these languages the layout runs from left to right as well, but their sentences don't. */
const isRightToLeft = language === "ar" || language === "fa";

const QUON = /^\d{3} \d{3} \d{3}$/;

/** A name or number of the other direction than its neighbours keeps its place in the sentence. */
const isolate = (text: string, neighbour = text) =>
  text && (isRightToLeft || RUNS_LEFT.test(neighbour)) ? `\u2068${text}\u2069` : text;

/** As it stands in a sentence: no line ends within a Quon. */
const asPart = (text: string) => isolate(QUON.test(text) ? text.replaceAll(" ", "\u00a0") : text);

const english: Partial<TextTable> = { ...atStart };

/** The lock brings its own, and the engines the rest: before any view but the first is drawn. */
export function addEnglish(texts: Partial<TextTable>): void {
  Object.assign(english, texts);
}

function textOf(key: TextKey): string {
  const text = table?.[key] ?? english[key];
  if (text !== undefined) return text;
  // Only in English, where the other texts come later: it belongs in `en/atStart.ts`, `en/atLock.ts` or `en/atHome.ts`.
  reportError(new Error(`The text ${key} is shown before it is loaded`));
  return key;
}

export function translateText(key: TextKey, ...values: TextValue[]): string {
  const parts = values.map((value) => (typeof value === "string" ? asPart(value) : value));
  return format(textOf(key), ...parts);
}

/** "You: See you at 18:30?", in which the text keeps its own direction. */
export const authoredText = (author: string, text: string): string =>
  `${author}: ${isolate(text, author + text)}`;

/** "482 905 317 · Admin": what is told of somebody in one line, each note in its own direction. */
export const notesText = (...notes: (string | false | undefined)[]): string =>
  notes.flatMap((note) => (note ? asPart(note) : [])).join(" · ");

/** "5 minutes", or "5m" where there is little room, as the language counts them. */
export function durationText(
  count: number,
  unit: "second" | "minute" | "hour" | "day",
  unitDisplay: "long" | "narrow" = "long",
): string {
  const style = { style: "unit", unit, unitDisplay, numberingSystem: "latn" } as const;
  return new Intl.NumberFormat(languageTag(language), style).format(count);
}

/** The language, with the digits that all our texts have. Ours is British English. */
const formatTag = `${language === "en" ? "en-GB" : languageTag(language)}-u-nu-latn`;

/** "2 minutes ago", as the language says it. */
export function agoText(count: number, unit: Intl.RelativeTimeFormatUnitSingular): string {
  return new Intl.RelativeTimeFormat(formatTag).format(-count, unit);
}

/** "10,000", as the language groups it. */
export const countText = (count: number): string => new Intl.NumberFormat(formatTag).format(count);

/** "Ada, Ben and Cleo", as the language joins them. */
export const listText = (names: readonly string[]): string =>
  new Intl.ListFormat(formatTag).format(names.map(asPart));

let collator: Intl.Collator | undefined;

/** By the alphabet of the language, whatever the case. */
export function compareNames(a: string, b: string): number {
  collator ??= new Intl.Collator(languageTag(language), { sensitivity: "accent" });
  return collator.compare(a, b);
}

/** A Turkish "i" keeps its dot. */
export const inCapitals = (text: string): string => text.toLocaleUpperCase(languageTag(language));

/** "16 Dec 2026", as the language writes it. */
export const dateText = (time: number): string =>
  new Intl.DateTimeFormat(formatTag, { dateStyle: "medium" }).format(time);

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
