import { isFaultOfLine, RefusalError, refusalCode } from "@/api/errors";
import { limitText, refusalText } from "@/api/refusalText";
import { logFailure } from "@/core/debugLog";
import { navigationEmit, Screens } from "@/core/navigation";
import { durationText, translateText } from "@/core/texts";
import { calculateTimeDifference } from "@/services/security/lockouts";
import { navigateToDeviceBlocked } from "@/services/session/deviceToken";
import type { Refusal } from "@/wire/records/account";

/** What to tell a person whose sign-in broke off: at the server, on the way, or on this device. */
export function signInFailureText(error: unknown): string {
  logFailure("Signing in", error);
  if (error instanceof RefusalError) return refusalText(error.data);
  return translateText(isFaultOfLine(error) ? "NO_INTERNET_CONNECTION" : "SIGN_IN_NOT_SAVED");
}

/** Undefined unless the refusal is a lockout or a limit of the server's own. */
export function serverLockoutText(refusal: Refusal): string | undefined {
  if (typeof refusal === "string" || !refusal.lockdate) return limitText(refusal);
  const { hours, minutes, seconds } = calculateTimeDifference(refusal.lockdate);
  const parts = [
    hours && durationText(hours, "hour"),
    minutes && durationText(minutes, "minute"),
    seconds && durationText(seconds, "second"),
  ].filter(Boolean);
  return translateText("ACCOUNT_LOCK_ALERT", parts.join(" ") || durationText(1, "second"));
}

/** Opens the page for a blocked account or device; false for any other refusal. */
export function showIfBlocked(refusal: Refusal, userNumber: string): boolean {
  switch (refusalCode(refusal)) {
    case "user_blocked":
      navigationEmit({ type: "navigate", routeName: Screens.accessDenied, params: { userNumber } });
      return true;
    case "device_blocked":
      navigateToDeviceBlocked(userNumber);
      return true;
    default:
      return false;
  }
}
