import type { z } from "zod";
import { isShallow, listFrom, recordFrom } from "@/wire/json";
import { refuse } from "./refusal";

/** Twice the longest list of contacts. A megabyte holds 500,000, and a schema judges each one. */
const MOST_VALUES = 10_000;

function valuesIn(value: unknown): number {
  if (typeof value !== "object" || value === null) return 1;
  return Object.values(value).reduce((sum: number, member) => sum + valuesIn(member), 1);
}

/** JSON can be read at depths from which it can't be written again, and faster than it is checked. */
function modest<Value>(value: Value): Value {
  if (!isShallow(value)) refuse("invalid_request", { message: "That is nested too deeply." });
  if (valuesIn(value) > MOST_VALUES) refuse("invalid_request", { message: "That is too much." });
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

/** The same for a list, for a handler that works through it. */
export const listIn = (field: unknown) => modest(listFrom(field));
