import { failureText } from "@/api/refusalText";
import { logFailure } from "@/core/debugLog";

/** Logs a failed change to a contact, and words it for the person who asked for it. */
export function explainFailure(what: string, error: unknown): string {
  logFailure(what, error);
  return failureText(error);
}
