import type { z } from "zod";
import { isShallow, recordFrom } from "@/wire/json";
import { refuse } from "./refusal";

const TOO_DEEP = { message: "That is nested too deeply." };

/** What a request or an event brings, checked and typed. Refuses what doesn't fit. */
export function inputOf<Input>(shape: z.ZodType<Input>, value: unknown): Input {
  // JSON can be read at depths from which it can't be written again.
  if (!isShallow(value)) refuse("invalid_request", TOO_DEEP);
  const parsed = shape.safeParse(value);
  if (parsed.success) return parsed.data;
  const faults = parsed.error.issues.slice(0, 5).map((it) => `${it.path.join(".")}: ${it.message}`);
  return refuse("invalid_request", { message: faults.join("; ") });
}

/** The record in a field that may be JSON text, for a handler that passes parts of it on. */
export function recordIn(field: unknown): Record<string, unknown> {
  const record = recordFrom(field);
  return isShallow(record) ? record : refuse("invalid_request", TOO_DEEP);
}
