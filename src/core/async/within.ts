/**
 * Begins now, unless the phone's clock has shown `begunAt` then. Returns whether no more than `ms` have gone by since, by
 * two clocks: the page's may stand while the phone sleeps, and the phone's can be set back.
 */
export function within(ms: number, begunAt = Date.now()): () => boolean {
  const page = performance.now();
  return () => performance.now() - page < ms && Math.abs(Date.now() - begunAt) < ms;
}
