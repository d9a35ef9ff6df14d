/**
 * Those from whom something waits take turns, and each level of them does: shares of a line, networks, accounts, their chats.
 *
 * - Next is whoever would have had least with what he has to say.
 * - Whoever comes anew counts as if he had had as much as the one who was given something last, so what was said before he came
 *   is no debt of his. If he has really had more, that counts, or somebody who is always just coming would get ahead of all.
 * - Short messages take turns among themselves, and so do long ones. Each kind has half of the line. So a short one may wait for
 *   the long one that is next, but never for one of everybody who has any.
 */

export type Origin = readonly [share: string, network: string, account: string];

/** The share of all to whom the receiver has never written. */
export const STRANGERS = "strangers";

/** An account, with the one network in which it takes its turns. */
interface Cause {
  account: string;
  network: string;
}

/**
 * Whose turn something takes on a receiver's line. The account that has caused it decides that alone, be it said in a chat, a
 * group or a call. The receiver's own devices have a share, and so has each network in which he has answered somebody. All others
 * have one between them for what they say in his groups, and one for all else.
 */
export function originOf(
  { network, account }: Cause,
  receiver: string,
  { isKnown, isInGroup }: { isKnown: boolean; isInGroup: boolean },
): Origin {
  const shared = isInGroup ? "groups" : STRANGERS;
  const share = account === receiver ? "own" : isKnown ? network : shared;
  return [share, network, account];
}

/** A chat of which all that waits leaves together. */
export interface WholeChat {
  bytes: number;
  /**
   * How much of that each account has said. Empty between two people: nobody's personal words wait for what he says in common
   * groups.
   */
  authors: Map<string, number>;
}

export function noteSaid({ authors }: WholeChat, account: string, bytes: number): void {
  authors.set(account, (authors.get(account) ?? 0) + bytes);
}

/**
 * Those first in which least waits. But a group comes the later, the more its authors have said in those before it, each for his
 * part of the group: nobody has more by writing in many.
 */
export function leastFirst<Chat extends WholeChat>(chats: readonly Chat[]) {
  const said = new Map<string, number>();
  const ranked = chats
    .toSorted((one, other) => one.bytes - other.bytes)
    .map((chat) => {
      let weighed = 0;
      for (const [author, bytes] of chat.authors) {
        const before = said.get(author) ?? 0;
        said.set(author, before + bytes);
        weighed += before * bytes;
      }
      return { chat, rank: chat.bytes + weighed / Math.max(1, chat.bytes) };
    });
  return ranked.sort((one, other) => one.rank - other.rank);
}

interface Head {
  from: Origin;
  chat: string;
  bytes: number;
}

interface Taker<Item> {
  /** In bytes, what he has been given, or others had been when he came. */
  given: number;
  /** Where those begin who come anew in him. */
  reached: number;
  /** Those of the next level from whom something waits, or who have had more than whoever comes anew. */
  within: Map<string, Taker<Item>>;
  /** Of all that waits in him, what comes next. */
  next: Item | undefined;
}

/** In bytes. Hardly anybody types more at once. */
const SHORT = 4 * 1024;

const newTaker = <Item>(): Taker<Item> => ({
  ...{ given: 0, reached: 0, within: new Map(), next: undefined },
});

const pathOf = ({ from, chat, bytes }: Head) => [bytes > SHORT ? "long" : "short", ...from, chat];

/** Without its own length, a word would wait behind everybody's longer ones. */
function findNext<Item extends Head>({ within }: Taker<Item>): Item | undefined {
  let found: Item | undefined;
  let least = Number.POSITIVE_INFINITY;
  for (const { given, next } of within.values()) {
    if (!next || given + next.bytes >= least) continue;
    least = given + next.bytes;
    found = next;
  }
  return found;
}

function forgetPast<Item>({ within, reached, next }: Taker<Item>): void {
  for (const [name, taker] of within) {
    if (!taker.next && (!next || taker.given <= reached)) within.delete(name);
  }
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
  const inner = taker.within.get(name) ?? newTaker();
  taker.within.set(name, inner);
  if (!inner.next) inner.given = Math.max(inner.given, taker.reached);
  put(inner, below, head);
  taker.next = findNext(taker);
  forgetPast(taker);
}

/** Of each chat, it knows what waits first there. Thousands may wait, so only those are looked at beside whom something changes. */
export function createTakers<Item extends Head>() {
  const all = newTaker<Item>();

  return {
    next: () => all.next,

    /** Another comes first in a chat, or none does any more. */
    replace(before: Item | undefined, next: Item | undefined): void {
      const [from, to] = [before, next].map((head) => (head ? pathOf(head) : []));
      // In this order, or somebody who has more to say would seem to have gone in between.
      if (next) put(all, to ?? [], next);
      if (before && String(from) !== String(to)) put(all, from ?? [], undefined);
    },

    /** To be called while it still stands here. */
    noteGiven(head: Item): void {
      let above = all;
      for (const name of pathOf(head)) {
        const taker = above.within.get(name);
        if (!taker) return;
        // Half of it is in. Without it, ever new people would keep a longer message waiting for good. With all of it, somebody
        // new would come behind everybody's long ones.
        above.reached = Math.max(above.reached, taker.given + head.bytes / 2);
        taker.given += head.bytes;
        above = taker;
      }
    },

    forget(): void {
      all.within.clear();
      all.next = undefined;
    },
  };
}
