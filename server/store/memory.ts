import { LRUCache } from "lru-cache";
import { SECOND } from "../time";

/** So long may a change from outside the process, such as an operator's, go unseen. */
const LOOK_OUTSIDE_EVERY = SECOND;
/** For each read, in characters of JSON. */
const MOST_KEPT = 4 * 1024 * 1024;

const WRITE = /^\s*(?:INSERT(?: OR \w+)? INTO|UPDATE(?: OR \w+)?|DELETE FROM)\s+(\w+)/;

/**
 * Keeps the results of the reads that every message repeats, until their tables are written to.
 * `outsideVersion` moves when somebody else has written to the file.
 */
export function createMemory(outsideVersion: () => number) {
  const reads: { tables: readonly string[]; results: { size: number; clear(): void } }[] = [];
  let version = 0;
  let nextLook = 0;

  function forget(table?: string): void {
    for (const { tables, results } of reads) {
      if (results.size > 0 && (!table || tables.includes(table))) results.clear();
    }
  }

  function lookOutside(): void {
    if (performance.now() < nextLook) return;
    nextLook = performance.now() + LOOK_OUTSIDE_EVERY;
    const before = version;
    version = outsideVersion();
    if (version !== before) forget();
  }

  return {
    forgetAll: () => forget(),

    /** What to call whenever `sql` is run. A statement that isn't understood may change anything. */
    forgetterFor(sql: string): () => void {
      const table = WRITE.exec(sql)?.[1];
      return /^\s*SELECT\b/.test(sql) ? () => {} : () => forget(table);
    },

    /** `tables` names those too whose deletions cascade into the ones read. Results are shared. */
    remember<Keys extends string[], Result extends object | null>(
      tables: readonly string[],
      read: (...keys: Keys) => Result,
    ): (...keys: Keys) => Result {
      const results = new LRUCache<string, { result: Result }>({
        maxSize: MOST_KEPT,
        sizeCalculation: (kept, name) => name.length + JSON.stringify(kept).length,
      });
      reads.push({ tables, results });
      return (...keys) => {
        lookOutside();
        const name = keys.length === 1 ? String(keys[0]) : JSON.stringify(keys);
        const known = results.get(name);
        if (known) return known.result;
        const result = read(...keys);
        results.set(name, { result });
        return result;
      };
    },
  };
}

export type Memory = ReturnType<typeof createMemory>;
