import { delay } from "@/core/async/deadline";
import { createLanes } from "@/core/async/serial";
import { accountInRecord, assertStillCurrent } from "./clients";

/**
 * Sends requests in the order they came, `pauseMs` apart: one at a time, or up to `width` side by side. One
 * whose account is no longer the current one at its turn rejects unsent.
 */
export function createAccountQueue({
  pauseMs = 0,
  width = 1,
} = {}): <T>(request: () => Promise<T>) => Promise<T> {
  const inTurn = createLanes(width);
  return (request) => {
    const account = accountInRecord();
    const result = inTurn(async () => {
      assertStillCurrent(account);
      return request();
    });
    if (pauseMs > 0) void inTurn(() => delay(pauseMs));
    return result;
  };
}
