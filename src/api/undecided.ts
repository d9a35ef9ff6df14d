/** A change whose answer is missing: the server may have made it all the same. */
import { isConcealing } from "@/core/appLock";
import { delay } from "@/core/async/deadline";
import { watchAccount } from "@/core/async/lateReplies";
import { untilConnected } from "@/core/state/socket";
import { ApiError, isExpired, isLimited, isRefused, isWrongSecret, RefusalError } from "./errors";

const FIRST_PAUSE_MS = 1000;
const LONGEST_PAUSE_MS = 300_000;

/** For what was sent before the app may have begun to conceal. */
export function isUnanswered(error: unknown): boolean {
  if (!(error instanceof ApiError)) return false;
  // A proxy answers so as well, when the server goes down before its answer is through.
  return ["network", "timeout"].includes(error.reason) || error.status >= 500;
}

/** While the app conceals, nothing was sent. */
export function isUndecided(error: unknown): boolean {
  return isUnanswered(error) && !isConcealing();
}

/** For a question: the same one may be answered later. A limit says nothing of what was asked. */
export const isStillOpen = (error: unknown): boolean =>
  isUndecided(error) || (error instanceof RefusalError && isLimited(error.data));

/**
 * Sends the request once more if the connection broke. Only for a request that does no harm when it
 * is repeated. After a deadline it isn't repeated, or the person would wait twice as long to hear
 * that nobody answers.
 */
export async function sendUntilDecided<Reply>(send: () => Promise<Reply>): Promise<Reply> {
  const isSameAccount = watchAccount();
  try {
    return await send();
  } catch (error) {
    // 502 means that the connection broke behind a proxy.
    const isBroken =
      error instanceof ApiError && (error.reason === "network" || error.status === 502);
    // After a switch of accounts, a repeated request would change the other account.
    if (!isBroken || isConcealing() || !isSameAccount()) throw error;
    return send().catch((second: unknown) => {
      // The first may have arrived, and replaced the secret or the token with which the second comes. Nor does a limit
      // say anything of it.
      const isVerdict = isRefused(second) && !isWrongSecret(second) && !isExpired(second);
      throw isVerdict ? second : error;
    });
  }
}

/**
 * For a question about what has become of a change. The connection often looks sound for a while after
 * the line broke, so it is asked until it is answered, or until the account has changed.
 */
export async function askOnceReachable(ask: () => Promise<void>): Promise<void> {
  const isSameAccount = watchAccount();
  for (let pause = FIRST_PAUSE_MS; ; pause = Math.min(2 * pause, LONGEST_PAUSE_MS)) {
    await untilConnected();
    if (!isSameAccount()) return;
    try {
      return await ask();
    } catch (error) {
      if (!isStillOpen(error)) throw error;
      await delay(pause);
    }
  }
}
