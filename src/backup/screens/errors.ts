/*
 * Turns a failed backup request into an alert, with a title only where the error is a rate limit.
 */
import { isRateLimited } from "@/backup/keys/requests";
import { alertService } from "@/core/alerts";
import { translateText } from "@/core/texts";

export function showBackupApiError(error: unknown): void {
  const isTooMuch = isRateLimited(error);
  alertService.show(
    translateText(isTooMuch ? "TOO_MANY_REQUEST_ALERT_DESCRIPTION" : "SOMETHING_WENT_WRONG"),
    { title: isTooMuch ? translateText("TOO_MANY_REQUEST_ALERT") : undefined },
  );
}
