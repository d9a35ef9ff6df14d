import type { LRUCache } from "lru-cache";
import { createCache } from "../cache";
import { LIMITS, type Limit, type LimitName, type RateName } from "../limits";
import { refuse } from "../refusal";
import type { Settings } from "../settings";
import { countedFor } from "./address";

/** For each rate. Past this, whoever was seen longest ago is forgotten. */
const KEYS_KEPT = 50_000;

/** Under which names a share counts, and for how much of it. The last word of a share by address is the address. */
function sharesOf(name: RateName, key: string): readonly (readonly [key: string, part: number])[] {
  const limit: Limit = LIMITS[name];
  if (limit.per !== "address") return [[key, 1]];
  const end = key.lastIndexOf(" ") + 1;
  const counted = countedFor(key.slice(end));
  return end === 0
    ? counted
    : counted.map(([own, part]) => [key.slice(0, end) + own, part] as const);
}

/** What the devices or accounts behind an address use up together, and then each a little of its own. */
type SharedThing = Guess | "uploadedBytes" | "callsInARow";
type Guess = "missedLookups" | "wrongSecrets";

const isGuess = (thing: SharedThing): thing is Guess =>
  thing === "missedLookups" || thing === "wrongSecrets";

interface Window {
  endsAt: number;
  used: number;
}

/**
 * Synchronous, since a socket's event is served within one turn. Rates are forgotten at a restart. What an address
 * uses up counts for its network too, which may have 256 of them. `tell` hears of each limit that has turned
 * somebody away.
 */
export function createLimiter(
  settings: Pick<Settings, "limits" | "limitsOff">,
  tell: (name: LimitName, most: number) => void = () => {},
) {
  const rates = new Map<RateName, LRUCache<string, Window>>();

  function most(name: LimitName): number {
    const limit: Limit = LIMITS[name];
    const isOff = settings.limitsOff === "all" || settings.limitsOff === limit.per;
    return settings.limits[name] ?? (isOff ? Number.POSITIVE_INFINITY : limit.most);
  }

  /** A window also ends when the clock was put back, or it would last until the clock catches up. */
  function isOpen(name: RateName, { endsAt }: Window): boolean {
    const left = endsAt - Date.now();
    return left > 0 && left <= LIMITS[name].within;
  }

  /** By the address or by its network, whichever is nearer to the limit. */
  function used(name: RateName, key: string, more = 0): number {
    const totals = sharesOf(name, key).map(([own, part]) => {
      const window = rates.get(name)?.get(own);
      return (window && isOpen(name, window) ? window.used : 0) + more * part;
    });
    return Math.max(...totals);
  }

  function hold(name: LimitName, total: number): void {
    const limit: Limit = LIMITS[name];
    if (total <= most(name)) return;
    tell(name, most(name));
    refuse(limit.refusal ?? "too_many_requests");
  }

  const check = (name: RateName, key: string, amount = 1) => hold(name, used(name, key, amount));

  let noted: (() => void)[] | undefined;

  function count(name: RateName, key: string, amount = 1): () => void {
    const counted = sharesOf(name, key).map(([own, part]) => countOne(name, own, amount * part));
    noted?.push(...counted);
    return () => {
      for (const giveBack of counted) giveBack();
    };
  }

  function countOne(name: RateName, key: string, amount: number): () => void {
    const windows = rates.get(name) ?? createCache<Window>(KEYS_KEPT);
    rates.set(name, windows);
    let window = windows.get(key);
    if (!window || !isOpen(name, window)) {
      window = { endsAt: Date.now() + LIMITS[name].within, used: 0 };
      windows.set(key, window);
    }
    const counted = window;
    counted.used += amount;
    return () => {
      counted.used -= amount;
    };
  }

  return {
    /** The limit as it is set; infinite where it is off. */
    most,
    /** For who turns somebody away without `hold` or `check`. */
    tell: (name: LimitName) => tell(name, most(name)),
    /** Refuses when `total` is more than the limit lets anybody hold. */
    hold,
    /** Refuses when `key` hasn't `amount` left of its share. */
    check,
    /** How much `key` has had of its share. */
    used: (name: RateName, key: string) => used(name, key),
    /** Whether `key` has anything left of its share, or of this part of it. */
    hasLeft: (name: RateName, key: string, part = 1) => used(name, key) < most(name) * part,
    /** Never refuses. What it returns gives the amount back. */
    count,
    /** Adds to `counted` how to give back all that `work` counts. */
    noting<Result>(counted: (() => void)[], work: () => Result): Result {
      noted = counted;
      try {
        return work();
      } finally {
        noted = undefined;
      }
    },
    /** Checks and counts. What it returns gives the amount back. */
    spend(name: RateName, key: string, amount = 1): () => void {
      check(name, key, amount);
      return count(name, key, amount);
    },
    /**
     * The share of an address. Once it is spent, each one behind it still has a small one, so that nobody can keep his
     * neighbours out. Both are counted from the start: whoever has spent the large one has nothing left. Whoever guesses
     * is a new device each time, so guesses have an end for all of them together.
     */
    shareOf: (thing: SharedThing, address: string, one: string) => ({
      check(amount = 1): void {
        const total = used(`${thing}ByAddress`, address, amount);
        if (total <= most(`${thing}ByAddress`)) return;
        if (isGuess(thing)) hold(`${thing}ByAllThere`, total);
        tell(`${thing}ByAddress`, most(`${thing}ByAddress`));
        check(`${thing}AmongMany`, one, amount);
      },
      count(amount = 1): () => void {
        const forAddress = count(`${thing}ByAddress`, address, amount);
        const forOne = count(`${thing}AmongMany`, one, amount);
        return () => {
          forAddress();
          forOne();
        };
      },
    }),
  };
}

export type Limiter = ReturnType<typeof createLimiter>;
