import type { z } from "zod";
import { listFrom, MOST_LEVELS, recordFrom } from "@/wire/json";
import { refuse } from "./refusal";

/** Twice the longest list of contacts. A megabyte holds 500,000, and a schema judges each one. */
export const MOST_VALUES = 10_000;

/**
 * JSON can be read at depths from which it can't be written again, and faster than it is checked. So this
 * stops at the first value too many.
 */
function modest<Value>(value: Value): Value {
  let count = 0;
  function look(part: unknown, levels: number): void {
    count += 1;
    if (count > MOST_VALUES) refuse("invalid_request", { message: "That is too much." });
    if (typeof part !== "object" || part === null) return;
    if (levels === 0) refuse("invalid_request", { message: "That is nested too deeply." });
    const members = Array.isArray(part) ? part : Object.values(part);
    for (const member of members) look(member, levels - 1);
  }
  look(value, MOST_LEVELS);
  return value;
}

/** What a request or an event brings, checked and typed. Refuses what doesn't fit. */
export function inputOf<Input>(shape: z.ZodType<Input>, value: unknown): Input {
  const parsed = shape.safeParse(modest(value));
  if (parsed.success) return parsed.data;
  const faults = parsed.error.issues.slice(0, 5).map((it) => `${it.path.join(".")}: ${it.message}`);
  return refuse("invalid_request", { message: faults.join("; ") });
}

/** The record in a field that may be JSON text, for a handler that passes parts of it on. */
export const recordIn = (field: unknown) => modest(recordFrom(field));

/** The list in a field that may be JSON text, for a handler that works through it. */
export const listIn = (field: unknown) => modest(listFrom(field));
