import type { z } from "zod";
import { createUnwrapper, isRecord, MOST_LEVELS, parseJson } from "@/wire/json";
import { refuse } from "./refusal";

/** Twice the longest list of contacts. A megabyte holds 500,000, and a schema judges each one. */
export const MOST_VALUES = 10_000;
export const TOO_MUCH = { message: "That is too much." };

/**
 * JSON can be read at depths from which it can't be written again, and faster than it is checked. So this
 * stops at the first value too many.
 */
function modest<Value>(value: Value): Value {
  let count = 0;
  function look(part: unknown, levels: number): void {
    count += 1;
    if (count > MOST_VALUES) refuse("invalid_request", TOO_MUCH);
    if (typeof part !== "object" || part === null) return;
    if (levels === 0) refuse("invalid_request", { message: "That is nested too deeply." });
    const members = Array.isArray(part) ? part : Object.values(part);
    for (const member of members) look(member, levels - 1);
  }
  look(value, MOST_LEVELS);
  return value;
}

const [QUOTE, BACKSLASH, ...MARKS] = [...'"\\,[{'].map((mark) => mark.charCodeAt(0));
/** Each value has a comma at most before it, and a bracket of its own. */
const MOST_MARKS = 2 * MOST_VALUES;

/** Whether a JSON text holds more than any input may. To read it first could take half a second. */
export function isTooWide(text: string): boolean {
  if (text.length <= MOST_MARKS) return false;
  let marks = 0;
  let isQuoted = false;
  for (let index = 0; index < text.length; index++) {
    const code = text.charCodeAt(index);
    if (code === QUOTE) isQuoted = !isQuoted;
    else if (isQuoted) index += code === BACKSLASH ? 1 : 0;
    else if (MARKS.includes(code)) marks += 1;
    if (marks > MOST_MARKS) return true;
  }
  return false;
}

/** What a request or an event brings, checked and typed. Refuses what doesn't fit. */
export function inputOf<Input>(shape: z.ZodType<Input>, value: unknown): Input {
  const parsed = shape.safeParse(modest(value));
  if (parsed.success) return parsed.data;
  const faults = parsed.error.issues.slice(0, 5).map((it) => `${it.path.join(".")}: ${it.message}`);
  return refuse("invalid_request", { message: faults.join("; ") });
}

/** For JSON text that is about to be read. */
export function requireModest(text: string): void {
  if (isTooWide(text)) refuse("invalid_request", TOO_MUCH);
}

const unwrapModest = createUnwrapper((text) => {
  requireModest(text);
  return parseJson(text);
});
const valueIn = (field: unknown) => modest(unwrapModest(field));

/** The record in a field that may be JSON text, for a handler that passes parts of it on. */
export function recordIn(field: unknown): Record<string, unknown> {
  const value = valueIn(field);
  return isRecord(value) ? value : {};
}

/** The list in a field that may be JSON text, for a handler that works through it. */
export function listIn(field: unknown): unknown[] {
  const value = valueIn(field);
  return Array.isArray(value) ? value : [];
}
