import { type NoticeOptions, plainAlerts, showMessage } from "@/core/alerts";
import { isEmptyAppOpen } from "@/core/appLock";
import { logFailure } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { failureText } from "./refusalText";

/**
 * Where a caught error ends when a person waits for the outcome: in the log, and in words. A decoy may have opened while the
 * real account's work was under way: there, every failure is shown as that of a dead line. At its lock none is.
 */
export function alertFailure(
  what: string,
  error: unknown,
  text = failureText(error),
  options?: NoticeOptions,
): void {
  logFailure(what, error);
  if (isEmptyAppOpen()) plainAlerts.show(translateText("REQUEST_FAILED"));
  else plainAlerts.show(text, options);
}

/** As `alertFailure`, for what needs no answer: the words go by themselves. */
export function toastFailure(what: string, error: unknown, text = failureText(error)): void {
  logFailure(what, error);
  showMessage(isEmptyAppOpen() ? translateText("REQUEST_FAILED") : text);
}
