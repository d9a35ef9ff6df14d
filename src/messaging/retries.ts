import { currentUserNumber } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import { isSocketConnected, untilConnected } from "@/core/state/socket";

const FIRST_PAUSE_MS = 3000;
const LONGEST_PAUSE_MS = 300_000;

/**
 * For work that every new connection does anyway, and that failed although the connection stands.
 * `isOnlyWay` is for work that nothing else begins again: without a connection it waits for one.
 * Each failure of a key doubles its pause, until `reset`. A key names its account: two on this phone
 * may be in the same chat.
 */
export function createRetries(what: string, { isOnlyWay = false } = {}) {
  const pauses = new Map<string, number>();
  const scheduled = new Set<string>();
  return {
    schedule(account: string, key: string, work: () => Promise<unknown>): void {
      if (scheduled.has(key) || !(isOnlyWay || isSocketConnected())) return;
      const pause = pauses.get(key) ?? FIRST_PAUSE_MS;
      pauses.set(key, Math.min(2 * pause, LONGEST_PAUSE_MS));
      scheduled.add(key);
      setTimeout(async () => {
        if (isOnlyWay) await untilConnected();
        scheduled.delete(key);
        if (currentUserNumber() === account && isSocketConnected()) {
          inBackground(what, work());
        }
      }, pause);
    },
    reset: (key: string): void => void pauses.delete(key),
  };
}
