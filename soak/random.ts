import { createHash } from "node:crypto";

export type Random = ReturnType<typeof createRandom>;

/** The same seed gives the same numbers. */
export function createRandom(seed: number) {
  let draws = 0;
  const below = (limit: number) =>
    createHash("sha256").update(`${seed} ${draws++}`).digest().readUInt32BE() % limit;

  function pick<Item>(items: readonly Item[]): Item {
    const item = items[below(items.length)];
    if (item === undefined) throw new Error("There is nothing to pick from");
    return item;
  }

  /** Deals every item once before any comes again, so that a short run meets them all. */
  function deck<Item>(items: readonly Item[]): () => Item {
    const left: Item[] = [];
    return () => {
      if (left.length === 0) left.push(...items);
      const item = pick(left);
      left.splice(left.indexOf(item), 1);
      return item;
    };
  }

  return { below, pick, deck };
}
