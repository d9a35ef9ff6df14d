import { currentUserNumber } from "@/core/account";
import { inBackground } from "@/core/debugLog";
import { isSocketConnected, untilConnected } from "@/core/state/socket";

const FIRST_PAUSE_MS = 3000;
const LONGEST_PAUSE_MS = 300_000;

type Timer = ReturnType<typeof setTimeout>;

/**
 * For work that every new connection does anyway, and that failed although the connection stands.
 * `isOnlyWay` is for work that nothing else begins again: without a connection it waits for one.
 * Each failure of a key doubles its pause, until `reset`. A key names its account: two on this phone
 * may be in the same chat.
 */
export function createRetries(what: string, { isOnlyWay = false } = {}) {
  const pauses = new Map<string, number>();
  const scheduled = new Map<string, { begin(): void; timer: Timer; dueAt: number }>();
  return {
    schedule(account: string, key: string, work: () => Promise<unknown>): void {
      if (scheduled.has(key) || !(isOnlyWay || isSocketConnected())) return;
      const pause = pauses.get(key) ?? FIRST_PAUSE_MS;
      pauses.set(key, Math.min(2 * pause, LONGEST_PAUSE_MS));
      async function begin(): Promise<void> {
        if (isOnlyWay) await untilConnected();
        scheduled.delete(key);
        if (currentUserNumber() === account && isSocketConnected()) {
          inBackground(what, work());
        }
      }
      const timer = setTimeout(begin, pause);
      scheduled.set(key, { begin, timer, dueAt: performance.now() + pause });
    },
    /** What stood in the way may have gone, so a long pause ends soon. */
    hurry(key: string): void {
      const { begin, timer, dueAt = 0 } = scheduled.get(key) ?? {};
      const soon = performance.now() + FIRST_PAUSE_MS;
      if (!begin || dueAt <= soon) return;
      clearTimeout(timer);
      pauses.delete(key);
      scheduled.set(key, { begin, timer: setTimeout(begin, FIRST_PAUSE_MS), dueAt: soon });
    },
    reset: (key: string): void => void pauses.delete(key),
  };
}
