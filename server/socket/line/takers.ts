/** Those from whom something waits take turns, and each level of them does: shares of a line, networks, accounts, their chats. */

export type Origin = readonly [share: string, network: string, account: string];

interface Head {
  from: Origin;
  chat: string;
  bytes: number;
}

interface Taker<Item> {
  /** In bytes, what he has been given. Whoever comes anew begins where the others are, whatever was said before. */
  given: number;
  /** How far those in him have come. */
  reached: number;
  /** Those of the next level, as far as something waits for them. */
  within: Map<string, Taker<Item>>;
  /** Of all that waits in him, what comes next. */
  next: Item | undefined;
}

const newTaker = <Item>(given: number): Taker<Item> => ({
  ...{ given, reached: 0, within: new Map(), next: undefined },
});

const pathOf = ({ from, chat }: Head) => [...from, chat];

/** Of whoever would have had least with it: without its own length, short words would wait behind everybody's long ones. */
function nextWithin<Item extends Head>({ within }: Taker<Item>): Item | undefined {
  let next: Item | undefined;
  let least = Number.POSITIVE_INFINITY;
  for (const taker of within.values()) {
    const rank = taker.given + (taker.next?.bytes ?? 0);
    if (rank >= least) continue;
    least = rank;
    next = taker.next;
  }
  return next;
}

function put<Item extends Head>(
  taker: Taker<Item>,
  [name, ...below]: readonly string[],
  head: Item | undefined,
): void {
  if (name === undefined) {
    taker.next = head;
    return;
  }
  const inner = taker.within.get(name) ?? newTaker(taker.reached);
  taker.within.set(name, inner);
  put(inner, below, head);
  if (!inner.next) taker.within.delete(name);
  taker.next = nextWithin(taker);
}

/** Of each chat, it knows what waits first there. Thousands may wait, so only those are looked at beside whom something changes. */
export function createTakers<Item extends Head>() {
  const all = newTaker<Item>(0);

  return {
    next: () => all.next,

    add: (head: Item) => put(all, pathOf(head), head),

    remove: (head: Item) => put(all, pathOf(head), undefined),

    /** To be called while it still stands here. */
    noteGiven(head: Item): void {
      let above = all;
      for (const name of pathOf(head)) {
        const taker = above.within.get(name);
        if (!taker) return;
        taker.given += head.bytes;
        above.reached = Math.max(above.reached, taker.given);
        above = taker;
      }
    },

    forget(): void {
      all.within.clear();
      all.next = undefined;
    },
  };
}
