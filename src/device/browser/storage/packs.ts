/** Which entries lie in which record. Thousands of records would hold up each start, so settings share. */
import { SETTING } from "../../shared/keyValues";

/** One record: a pack of settings, or a single entry. */
export interface Pack {
  id: string;
  entries: Map<string, string>;
}

/** Few enough entries that it costs little to write a pack again for a single change. */
const FULL = 32;
const MOST_SMALL = 200;

/** Credentials lie alone: a damaged one costs no other. */
function isSmall({ entries }: Pack): boolean {
  const [name = ""] = entries.keys();
  return entries.size < FULL / 2 && name.startsWith(SETTING);
}

export function createPacks(stored: readonly Pack[]) {
  const packs = new Set(stored);
  const packOf = new Map<string, Pack>();
  /**
   * Packs whose records are out of date; the record of an empty pack is to be removed. Whoever
   * writes them clears this set.
   */
  const changed = new Set<Pack>();

  function add(entries: Iterable<[name: string, value: string]>): void {
    const pack = { id: crypto.randomUUID(), entries: new Map(entries) };
    for (const name of pack.entries.keys()) packOf.set(name, pack);
    packs.add(pack);
    changed.add(pack);
  }

  function remove(name: string): void {
    const pack = packOf.get(name);
    if (!pack) return;
    packOf.delete(name);
    pack.entries.delete(name);
    if (pack.entries.size === 0) packs.delete(pack);
    changed.add(pack);
  }

  // An earlier release reads no packs, and may have written an entry by itself since.
  for (const pack of stored.toSorted((one, other) => other.entries.size - one.entries.size)) {
    for (const name of pack.entries.keys()) {
      remove(name);
      packOf.set(name, pack);
    }
  }

  return {
    changed,

    set(name: string, value: string | undefined): void {
      const pack = packOf.get(name);
      if (value === undefined) {
        remove(name);
      } else if (pack?.entries.size === 1) {
        pack.entries.set(name, value);
        changed.add(pack);
      } else {
        // An entry that has changed once will change again, and shouldn't have its neighbours
        // written again each time.
        remove(name);
        add([[name, value]]);
      }
    },

    /** Joins the small ones, once there are many. */
    tidy(): void {
      const small = [...packs].filter(isSmall);
      if (small.length <= MOST_SMALL) return;
      const entries = small.flatMap((pack) => [...pack.entries]);
      for (const [name] of entries) remove(name);
      for (let first = 0; first < entries.length; first += FULL) {
        add(entries.slice(first, first + FULL));
      }
    },
  };
}
