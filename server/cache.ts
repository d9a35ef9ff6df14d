import { LRUCache } from "lru-cache";

/**
 * Keeps so many values, and forgets those first that weren't asked for the longest. Counted by size, since a cache
 * with a `max` takes the memory of a full one at once.
 */
export function createCache<Value extends NonNullable<unknown>>(
  count: number,
  { ttl }: { ttl?: number } = {},
): LRUCache<string, Value> {
  return new LRUCache<string, Value>({ maxSize: count, sizeCalculation: () => 1, ttl });
}
