import { createCache } from "../cache";
import { MINUTE } from "../time";
import { networkOf } from "./address";
import type { Asker } from "./lookups";

/** Past this, whoever was seen longest ago is forgotten. */
const ACCOUNTS_KEPT = 100_000;
/** Whoever has left a flooded network is rid of it by then. */
const STAYS_FOR = 10 * MINUTE;

/**
 * Where networks take turns, and the accounts in each, an account stands in one place for a while, whatever networks it comes
 * from. It would have as many turns otherwise.
 */
export function createNetworks() {
  const networks = createCache<string>(ACCOUNTS_KEPT, { ttl: STAYS_FOR });
  return ({ account, address }: Asker): string => {
    const known = networks.get(account);
    if (known !== undefined) return known;
    const network = networkOf(address);
    networks.set(account, network);
    return network;
  };
}
