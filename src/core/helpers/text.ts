import { trimWhile } from "@/wire/trim";

export { trim, trimName, withoutUnseen } from "@/wire/trim";

const ASCII_BLANK = /[ \t\r\n\f\v]/;

/** Trims ASCII white space only; anything that isn't text is the empty text. */
export function safeTrim(value: unknown): string {
  return typeof value === "string" ? trimWhile(value, ASCII_BLANK) : "";
}

/** Fills `{0}`, `{1}`, … from the values; a placeholder without a value stays. */
export function format(text: string, ...values: readonly (string | number | undefined)[]): string {
  return text.replace(/\{(\d+)\}/g, (placeholder, position: string) =>
    String(values[Number(position)] ?? placeholder),
  );
}

/** Both texts are taken literally: a "$&" in the replacement means nothing. */
export function replaceAll(text: string, search: string, replacement: string): string {
  return text.split(search).join(replacement);
}

/** Letters that run from right to left, and pull the number or sign behind them along. */
export const RUNS_LEFT = /[\p{Script=Arabic}\p{Script=Hebrew}\p{Script=Syriac}\p{Script=Thaana}]/u;

/**
 * A Quon, or a phone number with its country code, that isn't held together yet. Other numbers side
 * by side may be a list, which runs left too.
 */
const GROUPED_NUMBER =
  /(^|[^\p{Nd}\u2066])(\p{Nd}{3} \p{Nd}{3} \p{Nd}{3}(?!\p{Nd})|\+\p{Nd}[\p{Nd} ()-]{6,}\p{Nd})/gu;

/**
 * Beside letters that run left, the groups of a number would change places and name somebody else.
 * Where `text` is a piece of a line, such letters may stand in another piece.
 */
export const keepNumbers = (text: string, isPulled = RUNS_LEFT.test(text)): string =>
  isPulled ? text.replace(GROUPED_NUMBER, "$1\u2066$2\u2069") : text;

/** Each of these signs is a letter by itself. */
const PLAIN = /^[ -~]*$/;
let segmenter: Intl.Segmenter | undefined;

/**
 * The letters as people count them. Hindi and many emoji write one letter with several signs, which
 * mean nothing apart.
 */
export function lettersOf(text: string): string[] {
  if (PLAIN.test(text)) return [...text];
  segmenter ??= new Intl.Segmenter();
  return Array.from(segmenter.segment(text), ({ segment }) => segment);
}

export function isEnglishAlphabet(character: string): boolean {
  return /^[A-Za-z]$/.test(character);
}
