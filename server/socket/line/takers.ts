/** Those from whom something waits take turns, and each level of them does: shares of a line, networks, accounts. */
import { fairestOf } from "../../security/fairest";

export type Origin = readonly [share: string, network: string, account: string];

interface Head {
  from: Origin;
  bytes: number;
}

interface Taker {
  /** In bytes, what he has been given. Whoever comes anew begins where the others are, whatever was said before. */
  given: number;
  /** How far those in him have come. */
  reached: number;
}

export function createTakers() {
  const all: Taker = { given: 0, reached: 0 };
  /** By level and name. */
  let takers: Map<string, Taker>[] = [];

  /** Whoever has nothing there any more is forgotten. */
  function meet(heads: readonly Head[]): void {
    const before = takers;
    takers = [new Map(), new Map(), new Map()];
    for (const { from } of heads) {
      let above = all;
      for (const [level, name] of from.entries()) {
        const taker = takers[level]?.get(name) ??
          before[level]?.get(name) ?? { given: above.reached, reached: 0 };
        takers[level]?.set(name, taker);
        above = taker;
      }
    }
  }

  return {
    /** Of what waits first in each chat, what comes next. */
    nextOf<Item extends Head>(heads: readonly Item[]): Item | undefined {
      meet(heads);
      return fairestOf(
        heads,
        (name, { bytes }, level) => (takers[level]?.get(name)?.given ?? 0) + bytes,
      );
    },

    noteGiven({ from, bytes }: Head): void {
      let above = all;
      for (const [level, name] of from.entries()) {
        const taker = takers[level]?.get(name);
        if (!taker) return;
        taker.given += bytes;
        above.reached = taker.given;
        above = taker;
      }
    },

    forget(): void {
      takers = [];
    },
  };
}
