/** A change whose answer is missing: the server may have made it all the same. */
import { isConcealing } from "@/core/appLock";
import { watchAccount } from "@/core/async/lateReplies";
import { ApiError } from "./errors";

/** While the app conceals, nothing was sent. */
export function isUndecided(error: unknown): boolean {
  const hasNoAnswer = error instanceof ApiError && ["network", "timeout"].includes(error.reason);
  return hasNoAnswer && !isConcealing();
}

/**
 * Sends it once more if the connection broke. Only for a request that does no harm when it is repeated.
 * On a line on which nobody answers, the person would wait twice as long to hear that.
 */
export async function sendUntilDecided<Reply>(send: () => Promise<Reply>): Promise<Reply> {
  const isSameAccount = watchAccount();
  try {
    return await send();
  } catch (error) {
    const isBroken = error instanceof ApiError && error.reason === "network";
    // Sent again after a switch, it would change the other account.
    if (!isBroken || isConcealing() || !isSameAccount()) throw error;
    return send();
  }
}
