import { isFaultOfLine, RefusalError } from "@/api/errors";
import { refusalText } from "@/api/refusalText";
import { logFailure } from "@/core/debugLog";
import { type TextKey, translateText } from "@/core/texts";

/** What to tell a person whose step failed: at the server, on the way there, or on this device. */
export function stepFailureText(
  step: string,
  error: unknown,
  unreachable: TextKey = "NO_INTERNET_CONNECTION",
  notSaved: TextKey = "SET_UP_NOT_SAVED",
): string {
  logFailure(step, error);
  if (error instanceof RefusalError) return refusalText(error.data);
  return translateText(isFaultOfLine(error) ? unreachable : notSaved);
}
