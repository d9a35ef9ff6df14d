/** How much may be sent to somebody at once. A phone takes one thing after the other, so behind a flood his friends' words wait. */
import type { LRUCache } from "lru-cache";
import { createCache } from "../../cache";
import type { Context } from "../../context";
import { LIMITS } from "../../limits";
import { networkOf } from "../../security/address";
import type { Limiter } from "../../security/limiter";
import type { Asker } from "../../security/lookups";
import { hasAnswered } from "./gate";
import { KB } from "./space";

/** Past this, those are forgotten to whom nothing was sent for the longest. */
const FLOWS_KEPT = 100_000;
const LIMIT = "kbAtOnceByAddress";
/** However short an event is, others may be sent the record of its chat. */
const LEAST_TOLD_KB = 1;
/**
 * Of the limit, what of each account always passes, or hundreds could keep a neighbour from writing into a group, or from
 * putting them out.
 */
const SHARE_FOR_ALL = 1 / 256;
/** Whoever says no more than this waits for nobody elsewhere. Thousands may do so at once, as when a popular person writes. */
const FEW_WORDS_KB = 16;

interface Share {
  kilobytes: number;
  /** The receiver has written to him. */
  isAnswered: boolean;
}

/**
 * What is sent to somebody, as if it passed a narrow line on which all who send take turns: how much is still on its way of
 * each.
 */
interface Flow {
  lookedAt: number;
  shares: Map<string, Share>;
}

const flows = new WeakMap<Limiter, LRUCache<string, Flow>>();

function flowNamed(name: string, limiter: Limiter): Flow {
  const known = flows.get(limiter) ?? createCache<Flow>(FLOWS_KEPT);
  flows.set(limiter, known);
  const now = Date.now();
  const flow = known.get(name) ?? { lookedAt: now, shares: new Map<string, Share>() };
  known.set(name, flow);
  // Once the clock was put back, all has passed.
  const passed = (Math.abs(now - flow.lookedAt) / LIMITS[LIMIT].within) * limiter.most(LIMIT);
  flow.lookedAt = now;
  const ofEach = passed / flow.shares.size;
  for (const [name, share] of flow.shares) {
    share.kilobytes -= ofEach;
    if (share.kilobytes <= 0) flow.shares.delete(name);
  }
  return flow;
}

function add({ shares }: Flow, name: string, { kilobytes, isAnswered }: Share): void {
  const before = shares.get(name);
  shares.set(name, {
    kilobytes: (before?.kilobytes ?? 0) + kilobytes,
    isAnswered: isAnswered || before?.isAnswered === true,
  });
}

/** What goes ahead of somebody: of each other no more than there is of his own, so whoever has sent least goes first. */
function aheadOf(name: string, { kilobytes, isAnswered }: Share, { shares }: Flow): number {
  let ahead = 0;
  for (const [other, share] of shares) {
    // Hundreds may have opened somebody's public link. They hold up nobody to whom he has written.
    const isAhead = other !== name && (share.isAnswered || !isAnswered);
    if (isAhead) ahead += Math.min(share.kilobytes, kilobytes);
  }
  return ahead;
}

/** The way from a sender to each receiver, which the accounts of a network share, and all networks. */
function waysFrom(limiter: Limiter, { account, address }: Asker) {
  const network = networkOf(address);
  return (to: string) => {
    const ofNetwork = flowNamed(`${to} ${network}`, limiter);
    const before = ofNetwork.shares.get(account) ?? { kilobytes: 0, isAnswered: false };
    const isMuch = (kilobytes: number) => before.kilobytes + kilobytes > FEW_WORDS_KB;
    return {
      /** With `isAlone`, as if nobody wrote to him from other networks. */
      isFree({ kilobytes, isAnswered }: Share, { isAlone = false } = {}): boolean {
        const own = {
          kilobytes: before.kilobytes + kilobytes,
          isAnswered: isAnswered || before.isAnswered,
        };
        const most = limiter.most(LIMIT);
        if (own.kilobytes <= most * SHARE_FOR_ALL) return true;
        const near = before.kilobytes + aheadOf(account, own, ofNetwork);
        if (isAlone || !isMuch(kilobytes)) return near < most;
        return near + aheadOf(network, own, flowNamed(to, limiter)) < most;
      },

      count(share: Share): void {
        add(ofNetwork, account, share);
        if (isMuch(share.kilobytes)) add(flowNamed(to, limiter), network, share);
      },
    };
  };
}

const isOff = (limiter: Limiter) => limiter.most(LIMIT) === Number.POSITIVE_INFINITY;

const kilobytesOf = (message: object): number => JSON.stringify(message).length / KB;

/**
 * Whether this may go to a person so soon after the rest. If so, it counts. To be asked ahead of the gate, since whoever
 * isn't wanted there mustn't learn it here, and ahead of any change, or the other would never hear of it.
 */
export function mayFollow(
  { store, limiter }: Pick<Context, "store" | "limiter">,
  sender: Asker,
  to: string,
  message: object,
): boolean {
  if (isOff(limiter)) return true;
  const way = waysFrom(limiter, sender)(to);
  const share = {
    kilobytes: Math.max(LEAST_TOLD_KB, kilobytesOf(message)),
    isAnswered: to === sender.account || hasAnswered(store, sender.account, to),
  };
  const isNext = way.isFree(share);
  if (isNext) way.count(share);
  else limiter.tell(LIMIT);
  return isNext;
}

/** The way to each who is told something in a group, and what it takes up there. */
function waysToAll(limiter: Limiter, sender: Asker, people: readonly string[], message: object) {
  const others = people.filter((to) => to !== sender.account);
  return {
    ways: others.map(waysFrom(limiter, sender)),
    share: { kilobytes: kilobytesOf(message), isAnswered: false },
  };
}

/** The same for all who are told something in a group. It counts once it is sent, by `countTold`. */
export function mayTellAll(
  { limiter }: Pick<Context, "limiter">,
  sender: Asker,
  people: readonly string[],
  message: object,
): boolean {
  if (isOff(limiter)) return true;
  const { ways, share } = waysToAll(limiter, sender, people, message);
  // Somebody who is flooded from many networks mustn't silence his groups. One that is flooded itself has to wait.
  const isNext =
    ways.every((way) => way.isFree(share, { isAlone: true })) &&
    ways.filter((way) => way.isFree(share)).length >= ways.length / 2;
  if (!isNext) limiter.tell(LIMIT);
  return isNext;
}

/** What people are sent in a group may be much more than what the sender says, such as the group's description. */
export function countTold(
  { limiter }: Pick<Context, "limiter">,
  sender: Asker,
  people: readonly string[],
  message: object,
): void {
  if (isOff(limiter)) return;
  const { ways, share } = waysToAll(limiter, sender, people, message);
  for (const way of ways) way.count(share);
}
