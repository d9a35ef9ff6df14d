/*
 * Turns a sign-in that failed or was refused into what its user sees: a line of text, or a page of
 * its own for a blocked account or device. The two functions that take a refusal give undefined or
 * false for one that isn't theirs, so a caller can go on to the next.
 */
import { refusalCode } from "@/api/errors";
import { limitText } from "@/api/refusalText";
import { navigationEmit, Screens } from "@/core/navigation";
import { durationText, translateText } from "@/core/texts";
import { calculateTimeDifference } from "@/services/security/lockouts";
import { navigateToDeviceBlocked } from "@/services/session/deviceBlocked";
import type { Refusal } from "@/wire/records/account";
import { stepFailureText } from "../../widgets/stepFailureText";

export const signInFailureText = (error: unknown): string =>
  stepFailureText("Signing in", error, undefined, "SIGN_IN_NOT_SAVED");

/** Undefined unless the refusal is a lockout or a limit of the server's own. */
export function serverLockoutText(refusal: Refusal): string | undefined {
  // A bare string has no lockdate to read, so limitText alone decides about it.
  if (typeof refusal === "string" || !refusal.lockdate) return limitText(refusal);
  const { hours, minutes, seconds } = calculateTimeDifference(refusal.lockdate);
  const parts = [
    hours && durationText(hours, "hour"),
    minutes && durationText(minutes, "minute"),
    seconds && durationText(seconds, "second"),
  ].filter(Boolean);
  // Parts of zero are dropped: 1 hour, 0 minutes and 5 seconds name only hours and seconds. If
  // nothing is left, the text says one second.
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
