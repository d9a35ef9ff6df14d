import { delay } from "@/core/async/deadline";
import { createKeyedQueue } from "@/core/async/serial";
import { accountInRecord, assertStillCurrent } from "./clients";

/**
 * Sends requests one at a time in the order they came, `pauseMs` apart. One whose account is no
 * longer the current one at its turn rejects unsent.
 */
export function createAccountQueue(pauseMs = 0): <T>(request: () => Promise<T>) => Promise<T> {
  const inTurn = createKeyedQueue();
  return (request) => {
    const account = accountInRecord();
    const result = inTurn("", async () => {
      assertStillCurrent(account);
      return request();
    });
    if (pauseMs > 0) void inTurn("", () => delay(pauseMs));
    return result;
  };
}
