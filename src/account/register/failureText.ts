import { ApiError, RefusalError } from "@/api/errors";
import { refusalText } from "@/api/refusalText";
import { logFailure } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { UnreachableError } from "@/wire/expected";

/** What to tell a person whose step failed: at the server, on the way there, or on this device. */
export function signUpFailureText(error: unknown): string {
  if (error instanceof RefusalError) return refusalText(error.data);
  logFailure("Setting the account up", error);
  const isUnreachable = error instanceof ApiError || error instanceof UnreachableError;
  return translateText(isUnreachable ? "NO_INTERNET_CONNECTION" : "SET_UP_NOT_SAVED");
}
