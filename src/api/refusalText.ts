import { DeadlineError } from "@/core/async/deadline";
import { findText, translateText } from "@/core/texts";
import type { Refusal } from "@/wire/records/account";
import { ApiError, RefusalError, refusalCode } from "./errors";

/** What to tell a person about a refusal. A code that has no text is never shown as it is. */
export function refusalText(refusal: Refusal): string {
  const text =
    typeof refusal === "string" ? refusal : (findText(refusal.statusCode) ?? refusal.message);
  return text || translateText("REQUEST_REFUSED");
}

const LIMITS = new Set<string | undefined>(["too_many_requests", "server_busy", "account_locked"]);

/**
 * Undefined unless a limit kept the server from looking at the request. Ask this before taking a
 * refusal for "wrong" or "unknown".
 */
export function limitText(refusal: Refusal): string | undefined {
  return LIMITS.has(refusalCode(refusal)) ? refusalText(refusal) : undefined;
}

/** What to tell a person about a request that rejected. */
export function failureText(error: unknown): string {
  return error instanceof RefusalError ? refusalText(error.data) : translateText("REQUEST_FAILED");
}

/** The same for work of which a request is only a part: the line isn't blamed for the rest. */
export function workFailureText(error: unknown): string {
  const isRemote = error instanceof ApiError || error instanceof DeadlineError;
  return isRemote ? failureText(error) : translateText("SOMETHING_WENT_WRONG");
}
