/** Resolves once every item was handled; a job that throws rejects it. */
export async function runWithConcurrency<Item>(
  items: readonly Item[],
  limit: number,
  job: (item: Item) => Promise<void>,
): Promise<void> {
  const rest = items.values();
  async function work(): Promise<void> {
    for (const item of rest) await job(item);
  }
  await Promise.all(Array.from({ length: Math.min(limit, items.length) }, work));
}
