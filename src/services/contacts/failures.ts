import { ApiError } from "@/api/errors";
import { failureText } from "@/api/refusalText";
import { alertService } from "@/core/alerts";
import { DeadlineError } from "@/core/async/deadline";
import { logFailure } from "@/core/debugLog";
import { translateText } from "@/core/texts";

/** Logs a failed change to a contact, and words it for the person who asked for it. */
export function explainFailure(what: string, error: unknown): string {
  logFailure(what, error);
  const isRemote = error instanceof ApiError || error instanceof DeadlineError;
  return isRemote ? failureText(error) : translateText("SOMETHING_WENT_WRONG");
}

export function alertFailure(what: string, error: unknown): void {
  alertService.show(explainFailure(what, error));
}
