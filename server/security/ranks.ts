import { createCache } from "../cache";
import { MINUTE } from "../time";

/** Past this, whoever has asked longest ago is forgotten. */
const NAMES_KEPT = 20_000;

/** One in so many turns goes to each rank in its order. */
const TURNS_BY_RANK = 8;

/**
 * The more somebody has had within a minute, the higher his rank. The lowest comes first, so whoever needs little waits for
 * none of the hundreds who never stop. The others have a few turns all the same: a school may have a high rank, too.
 */
export function createRanks() {
  const had = createCache<number>(NAMES_KEPT, { ttl: MINUTE });
  let turns = 0;
  const rankOf = (name: string) => Math.floor(Math.log2(had.get(name) ?? 1));
  return {
    rankOf,
    // The minute counts from the first of it: who needs something now and then would never begin anew.
    add: (name: string, more: number) =>
      void had.set(name, (had.get(name) ?? 0) + more, { noUpdateTTL: true }),
    /** Of equals, the first. By their ranks of now: what waits under a name must never wait for all that comes there later. */
    next(names: string[]): string | undefined {
      const ranked = names.map((name) => ({ name, rank: rankOf(name) }));
      const ranks = [...new Set(ranked.map(({ rank }) => rank))].sort((one, other) => one - other);
      turns += 1;
      const isForAll = turns % TURNS_BY_RANK === 0;
      const next = ranks[isForAll ? (turns / TURNS_BY_RANK) % ranks.length : 0];
      return ranked.find(({ rank }) => rank === next)?.name;
    },
  };
}
