import { trimWhile } from "@/wire/trim";

export { trim, trimName } from "@/wire/trim";

const ASCII_BLANK = /[ \t\r\n\f\v]/;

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
