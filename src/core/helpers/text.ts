const ALWAYS_INVISIBLE = /[\u200B\uFFFC]/g;
const BLANK_AT_AN_END = /\s|\u200C|\u200D/;
const ASCII_BLANK = /[ \t\r\n\f\v]/;

// A pattern anchored at the end would take quadratic time on a peer's long run of blanks.
function trimWhile(text: string, isBlank: RegExp): string {
  let start = 0;
  let end = text.length;
  while (start < end && isBlank.test(text.charAt(start))) start++;
  while (end > start && isBlank.test(text.charAt(end - 1))) end--;
  return text.slice(start, end);
}

/**
 * Trims what a person typed, so that a text of invisible characters counts as empty. Joiners go
 * from the ends only: inside a word they are part of Persian spelling and of joined emoji.
 */
export function trim(text: string): string {
  return trimWhile(text.replace(ALWAYS_INVISIBLE, ""), BLANK_AT_AN_END);
}

/** Trims ASCII white space only; anything that isn't text is the empty text. */
export function safeTrim(value: unknown): string {
  return typeof value === "string" ? trimWhile(value, ASCII_BLANK) : "";
}

export function isBase64(value: unknown): value is string {
  return typeof value === "string" && value.length % 4 === 0 && /^[A-Za-z\d+/]+={0,2}$/.test(value);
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

/** Cuts between characters, never through one. */
export function convertStringToMax(text: string | null | undefined, maxLength = 50): string {
  return [...(text ?? "")].slice(0, maxLength).join("");
}

export function isEnglishAlphabet(character: string): boolean {
  return /^[A-Za-z]$/.test(character);
}

export function isValidNumber(value: unknown): boolean {
  if (typeof value === "number") return Number.isFinite(value);
  return typeof value === "string" && value.trim() !== "" && Number.isFinite(Number(value));
}
