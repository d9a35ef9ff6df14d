/** Those from whom something waits take turns, and each level of them does: shares of a line, networks, accounts. */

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

  /** Under each name of the level above, whoever will then have been given least. */
  function nextAt<Item extends Head>(level: number, heads: readonly Item[]): readonly Item[] {
    const next = new Map<string, { head: Item; rank: number }>();
    for (const head of heads) {
      const above = head.from[level - 1] ?? "";
      const rank = (takers[level]?.get(head.from[level] ?? "")?.given ?? 0) + head.bytes;
      if (rank < (next.get(above)?.rank ?? Number.POSITIVE_INFINITY))
        next.set(above, { head, rank });
    }
    return [...next.values()].map(({ head }) => head);
  }

  return {
    /** Of what waits first in each chat, what comes next. */
    nextOf<Item extends Head>(heads: readonly Item[]): Item | undefined {
      meet(heads);
      return [2, 1, 0].reduce((left, level) => nextAt(level, left), heads)[0];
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
