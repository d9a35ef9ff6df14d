import { alertService, type NoticeOptions, showMessage } from "@/core/alerts";
import { logFailure } from "@/core/debugLog";
import { failureText } from "./refusalText";

/** Where a caught error ends when a person waits for the outcome: in the log, and in words. */
export function alertFailure(
  what: string,
  error: unknown,
  text = failureText(error),
  options?: NoticeOptions,
): void {
  logFailure(what, error);
  alertService.show(text, options);
}

/** As `alertFailure`, for what needs no answer: the words go by themselves. */
export function toastFailure(what: string, error: unknown, text = failureText(error)): void {
  logFailure(what, error);
  showMessage(text);
}
