export function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === "object" && value !== null && !Array.isArray(value);
}

/** `undefined` when the text isn't JSON. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

/** `read` takes the JSON text. */
export function createUnwrapper(read: (text: string) => unknown) {
  return function unwrap(value: unknown): unknown {
    const once = typeof value === "string" ? read(value) : value;
    return typeof once === "string" ? read(once) : once;
  };
}

/** Lists and maps reach us as values, as JSON text, or as JSON text encoded twice. */
export const unwrapJson = createUnwrapper(parseJson);

/** Most lists and maps of a stored record are empty, and parsing hundreds of records to learn that takes long. */
export const isEmptyJson = (value: unknown) => !value || value === "[]" || value === "{}";

/** The record inside `value` however it is encoded, else an empty one. */
export function recordFrom(value: unknown): Record<string, unknown> {
  const unwrapped = unwrapJson(value);
  return isRecord(unwrapped) ? unwrapped : {};
}

/** The list inside `value` however it is encoded, else an empty one. */
export function listFrom(value: unknown): unknown[] {
  const unwrapped = unwrapJson(value);
  return Array.isArray(unwrapped) ? unwrapped : [];
}

/** JSON of any depth can be parsed, but writing or copying it again overflows the stack. */
export const MOST_LEVELS = 32;

export function isShallow(value: unknown, levels = MOST_LEVELS): boolean {
  if (typeof value !== "object" || value === null) return true;
  return levels > 0 && Object.values(value).every((member) => isShallow(member, levels - 1));
}

/** Flags reach us as true, 1, "1" or "true". */
export function isOn(flag: unknown): boolean {
  return flag === true || flag === 1 || flag === "1" || flag === "true";
}
