import { parseJson, recordFrom } from "@/wire/json";

/** An object as it is, JSON text decoded (but for true, false and null), else the fallback. */
export function safeJSONParse(value: unknown, fallback: unknown = null): unknown {
  if (typeof value === "object" && value !== null) return value;
  if (typeof value !== "string" || !/^\s*[{["\-\d]/.test(value)) return fallback;
  return parseJson(value) ?? fallback;
}

/** Decodes for as long as the result is text; null when that fails. Anything else is copied. */
export function parseTwiceStringifiedData(value: unknown): unknown {
  if (typeof value !== "string" || value === "") return structuredClone(value);
  let decoded: unknown = value;
  while (typeof decoded === "string") decoded = parseJson(decoded);
  return decoded ?? null;
}

export function parseContent(value: unknown): unknown {
  if (!value) return null;
  return typeof value === "string" ? (parseJson(value) ?? null) : value;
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
