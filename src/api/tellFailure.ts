import { currentUserNumber } from "@/core/account";
import { type NoticeOptions, plainAlerts, showMessage } from "@/core/alerts";
import { isEmptyAppOpen } from "@/core/appLock";
import { logFailure } from "@/core/debugLog";
import { translateText } from "@/core/texts";
import { failureText } from "./refusalText";

/**
 * Whether the app was opened with a decoy PIN, perhaps while the real account's work was under way.
 * In the empty app that it opens, every failure is shown as that of a dead line. At its lock none is.
 */
const isInDecoy = () => isEmptyAppOpen() && currentUserNumber() !== "";

/** Where a caught error ends when a person waits for the outcome: in the log, and in words. */
export function alertFailure(
  what: string,
  error: unknown,
  text = failureText(error),
  options?: NoticeOptions,
): void {
  logFailure(what, error);
  if (isInDecoy()) plainAlerts.show(translateText("REQUEST_FAILED"));
  else plainAlerts.show(text, options);
}

/** As `alertFailure`, for what needs no answer: the words go by themselves. */
export function toastFailure(what: string, error: unknown, text = failureText(error)): void {
  logFailure(what, error);
  showMessage(isInDecoy() ? translateText("REQUEST_FAILED") : text);
}
