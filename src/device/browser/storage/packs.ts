/** Which entries lie in which record. Thousands of records would hold up each start, so settings share. */
import { SETTING } from "../../shared/keyValues";
import type { Shelf } from "../../types";

type PackShelf = Extract<Shelf, "start" | "later">;

/** One record: a pack of settings, or a single entry. */
export interface Pack {
  id: string;
  entries: Map<string, string>;
}

/** All other ids begin with a hexadecimal digit. An earlier release reads every record, whatever its id. */
export const LATER = "later/";

/** Few enough entries that it costs little to write a pack again for a single change. */
const FULL = 32;
/** A start waits for each record of its shelf. The packs behind that are large, and dearer to write. */
const MOST_SMALL = { start: 32, later: 200 };

export const isLater = (shelf: Shelf): boolean => shelf === "later" || shelf === "alone";

const shelfOfPack = ({ id }: Pack): PackShelf => (id.startsWith(LATER) ? "later" : "start");

export function createPacks(stored: readonly Pack[], placeOf: (name: string) => Shelf) {
  const shelfOf = (name: string): PackShelf => (isLater(placeOf(name)) ? "later" : "start");
  const liesAlone = (name: string) => placeOf(name) === "alone";
  const packs = new Set<Pack>();
  const packOf = new Map<string, Pack>();
  /**
   * Packs whose records are out of date; the record of an empty pack is to be removed. Whoever
   * writes them clears this set.
   */
  const changed = new Set<Pack>();

  /** Credentials lie alone as well: a damaged one costs no other. */
  function isSmall({ entries }: Pack): boolean {
    const [name = ""] = entries.keys();
    return entries.size < FULL / 2 && name.startsWith(SETTING) && !liesAlone(name);
  }

  function add(shelf: PackShelf, entries: readonly [name: string, value: string][]): void {
    const id = (shelf === "later" ? LATER : "") + crypto.randomUUID();
    const pack: Pack = { id, entries: new Map() };
    for (const [name, value] of entries) {
      pack.entries.set(name, value);
      packOf.set(name, pack);
    }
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

  /** Entries lie where they were put by the release that wrote them. */
  function moveTo(shelf: PackShelf, names: readonly string[]): void {
    const entries = names.map((name): [string, string] => {
      const value = packOf.get(name)?.entries.get(name) ?? "";
      remove(name);
      return [name, value];
    });
    for (const entry of entries) if (liesAlone(entry[0])) add(shelf, [entry]);
    const sharing = entries.filter(([name]) => !liesAlone(name));
    for (let first = 0; first < sharing.length; first += FULL) {
      add(shelf, sharing.slice(first, first + FULL));
    }
  }

  // An earlier release reads no packs, and may have written an entry by itself since.
  for (const pack of stored.toSorted((one, other) => other.entries.size - one.entries.size)) {
    packs.add(pack);
    for (const name of pack.entries.keys()) {
      remove(name);
      packOf.set(name, pack);
    }
  }

  return {
    changed,

    /** Takes in what was read later, and puts everything on its shelf. What is known already is newer. */
    takeLater(arrived: readonly Pack[]): void {
      for (const pack of arrived) {
        packs.add(pack);
        for (const name of [...pack.entries.keys()]) {
          if (!packOf.has(name)) packOf.set(name, pack);
          else {
            pack.entries.delete(name);
            changed.add(pack);
          }
        }
      }
      const misplaced: Record<PackShelf, string[]> = { start: [], later: [] };
      for (const [name, pack] of packOf) {
        const shelf = shelfOf(name);
        const isCrowded = liesAlone(name) && pack.entries.size > 1;
        if (isCrowded || shelfOfPack(pack) !== shelf) misplaced[shelf].push(name);
      }
      for (const shelf of ["start", "later"] as const) moveTo(shelf, misplaced[shelf]);
    },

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
        add(shelfOf(name), [[name, value]]);
      }
    },

    /** Joins the small ones, once there are many. */
    tidy(): void {
      for (const shelf of ["start", "later"] as const) {
        const small = [...packs].filter((pack) => shelfOfPack(pack) === shelf && isSmall(pack));
        if (small.length <= MOST_SMALL[shelf]) continue;
        moveTo(
          shelf,
          small.flatMap(({ entries }) => [...entries.keys()]),
        );
      }
    },
  };
}
