/**
 * Work that yields wherever others may pass, or where it waits until what it has sent has arrived. Behind a "page" it only
 * waits for the page before.
 */
export type Steps<Result = void> = Generator<"arrival" | "page" | undefined, Result, void>;

/** Whether a handler gave steps in place of a result. They concern thousands, and are carried out turn by turn. */
export const isSteps = (result: unknown): result is Steps<unknown> =>
  result instanceof Object && "next" in result && Symbol.iterator in result;

/** In milliseconds, of what goes on in another turn. */
const LONGEST_STRETCH = 20;

/** For a list that may be long. Each item is dealt with whole, and between two of them others may pass. */
export function* inStretches<Item>(items: Iterable<Item>, work: (item: Item) => unknown): Steps {
  let startedAt = performance.now();
  for (const item of items) {
    if (performance.now() - startedAt >= LONGEST_STRETCH) {
      yield undefined;
      startedAt = performance.now();
    }
    work(item);
  }
}

/** Like `inStretches`, but gives a result for each item. */
export function* mapped<Item, Result>(
  items: Iterable<Item>,
  make: (item: Item) => Result,
): Steps<Result[]> {
  const results: Result[] = [];
  yield* inStretches(items, (item) => results.push(make(item)));
  return results;
}
