import { findText, translateText } from "@/core/texts";
import { isDiskFull } from "@/device/errors";
import type { Refusal } from "@/wire/records/account";
import { ApiError, isFaultOfLine, isLimited, RefusalError } from "./errors";

/** What to tell a person about a refusal. A code that has no text is never shown as it is. */
export function refusalText(refusal: Refusal): string {
  const text =
    typeof refusal === "string" ? refusal : (findText(refusal.statusCode) ?? refusal.message);
  return text || translateText("REQUEST_REFUSED");
}

/**
 * Undefined unless a limit kept the server from looking at the request. Ask this before taking a
 * refusal for "wrong" or "unknown".
 */
export function limitText(refusal: Refusal): string | undefined {
  return isLimited(refusal) ? refusalText(refusal) : undefined;
}

/** What to tell a person about work that failed. The line is blamed only for what needed it. */
export function failureText(error: unknown): string {
  if (error instanceof RefusalError) return refusalText(error.data);
  if (isDiskFull(error)) return translateText("SETTINGS_NOT_SAVED");
  const hasLeft = !(error instanceof ApiError && error.reason === "not-sent");
  return translateText(hasLeft && isFaultOfLine(error) ? "REQUEST_FAILED" : "SOMETHING_WENT_WRONG");
}
