import { RefusalError } from "@/api/errors";
import { plainAlerts } from "@/core/alerts";
import { isInCall } from "@/core/state/calls";
import { type TextKey, translateText } from "@/core/texts";

/**
 * To be asked before a step that would end a call with the account's session: says so, and gives
 * true, while a call runs.
 */
export function isHeldByCall(
  text: Extract<TextKey, "CANNOT_SWITCH_ACCOUNT" | "CANT_SIGNOUT_DURING_CALL">,
): boolean {
  if (!isInCall()) return false;
  plainAlerts.show(translateText(text));
  return true;
}

/**
 * For the last moment before another account takes over: a call may have begun since the change was
 * asked for.
 */
export function refuseDuringCall(): void {
  if (isInCall()) throw new RefusalError(translateText("CANNOT_SWITCH_ACCOUNT"));
}
