import { createCache } from "../cache";
import { MINUTE } from "../time";

/** Past this, whoever has asked longest ago is forgotten. */
const NAMES_KEPT = 20_000;

/**
 * The more somebody has had within a minute, the higher his rank. Where the lowest comes first, whoever needs little waits for
 * none of the hundreds who never stop. To be called with what he needs now.
 */
export function createRanks() {
  const had = createCache<number>(NAMES_KEPT, { ttl: MINUTE });
  return (name: string, more: number): string => {
    const inAll = (had.get(name) ?? 0) + more;
    // The minute counts from the first of it: who needs something now and then would never begin anew.
    had.set(name, inAll, { noUpdateTTL: true });
    return String(Math.floor(Math.log2(inAll)));
  };
}
