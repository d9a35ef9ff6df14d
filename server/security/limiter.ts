import { refuse } from "../refusal";

export interface Limiter {
  /** Refuses when `key` has used up its share. */
  check(key: string): void;
  count(key: string): void;
  /** Both in one. */
  spend(key: string): void;
}

/** At most `most` per key, within `period` of the key's first. Forgotten at a restart. */
export function createLimiter(most: number, period: number): Limiter {
  const windows = new Map<string, { endsAt: number; used: number }>();

  function check(key: string): void {
    // Windows are equally long, so the map holds them in the order in which they end.
    for (const [oldest, { endsAt }] of windows) {
      if (endsAt > Date.now()) break;
      windows.delete(oldest);
    }
    if ((windows.get(key)?.used ?? 0) >= most) refuse("too_many_requests");
  }

  function count(key: string): void {
    const window = windows.get(key) ?? { endsAt: Date.now() + period, used: 0 };
    window.used += 1;
    windows.set(key, window);
  }

  return {
    check,
    count,
    spend(key) {
      check(key);
      count(key);
    },
  };
}
