import { parseJson, recordFrom } from "@/wire/json";

/** Decodes for as long as the result is text; null when that fails. Anything else is copied. */
export function parseTwiceStringifiedData(value: unknown): unknown {
  if (typeof value !== "string" || value === "") return structuredClone(value);
  let decoded: unknown = value;
  while (typeof decoded === "string") decoded = parseJson(decoded);
  return decoded ?? null;
}

export const parseLockRecord: (lock: unknown) => Record<string, unknown> = recordFrom;

/** Tells a new share from the one that was already handled. */
export function shareSignature(share: unknown): string {
  try {
    return JSON.stringify(share) ?? String(share);
  } catch {
    return String(share);
  }
}
