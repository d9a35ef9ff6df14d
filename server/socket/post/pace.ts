/** How much may be sent to somebody at once. A phone takes one thing after the other, so behind a flood his friends' words wait. */
import type { LRUCache } from "lru-cache";
import { createCache } from "../../cache";
import type { Context } from "../../context";
import { LIMITS } from "../../limits";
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

/** How the receiver stands to who sends. Whoever is further away holds up nobody who is nearer. */
const NEARNESS = { stranger: 0, inGroup: 1, answered: 2 } as const;

interface Share {
  kilobytes: number;
  nearness: number;
}

/**
 * What is sent to somebody, as if it passed a narrow line on which all who send take turns, the nearest first: how much is
 * still on its way of each.
 */
interface Flow {
  lookedAt: number;
  shares: Map<string, Share>;
}

const flows = new WeakMap<Limiter, LRUCache<string, Flow>>();

function flowsOf(limiter: Limiter): LRUCache<string, Flow> {
  const known = flows.get(limiter) ?? createCache<Flow>(FLOWS_KEPT);
  flows.set(limiter, known);
  return known;
}

function sharesIn(name: string, limiter: Limiter): Flow["shares"] {
  const { shares, lookedAt } = flowsOf(limiter).get(name) ?? { shares: new Map(), lookedAt: 0 };
  const now = Date.now();
  if (shares.size === 0 || lookedAt === now) return shares;
  flowsOf(limiter).set(name, { shares, lookedAt: now });
  // Once the clock was put back, all has passed.
  let passed = (Math.abs(now - lookedAt) / LIMITS[LIMIT].within) * limiter.most(LIMIT);
  for (const nearness of [NEARNESS.answered, NEARNESS.inGroup, NEARNESS.stranger]) {
    const next = [...shares].filter(([, share]) => share.nearness === nearness);
    const ofEach = passed / next.length;
    for (const [sender, share] of next) {
      passed -= Math.min(ofEach, share.kilobytes);
      share.kilobytes -= ofEach;
      if (share.kilobytes <= 0) shares.delete(sender);
    }
  }
  return shares;
}

const NOTHING: Share = { kilobytes: 0, nearness: NEARNESS.stranger };

const sum = (one: Share, other: Share): Share => ({
  kilobytes: one.kilobytes + other.kilobytes,
  nearness: Math.max(one.nearness, other.nearness),
});

function add(name: string, limiter: Limiter, sender: string, share: Share): void {
  const shares = sharesIn(name, limiter);
  shares.set(sender, sum(shares.get(sender) ?? NOTHING, share));
  flowsOf(limiter).set(name, { lookedAt: Date.now(), shares });
}

/** What goes ahead of somebody: of each other no more than there is of his own, so whoever has sent least goes first. */
function aheadOf(name: string, own: Share, shares: Flow["shares"]): number {
  let ahead = 0;
  for (const [other, { kilobytes, nearness }] of shares) {
    // Hundreds may have opened somebody's public link. They hold up nobody to whom he has written, nor his groups.
    if (other !== name && nearness >= own.nearness) ahead += Math.min(kilobytes, own.kilobytes);
  }
  return ahead;
}

type Ways = Pick<Context, "store" | "limiter" | "networkFor">;

/** The way from a sender to a receiver, which the accounts of a network share, and all networks. */
function wayTo(to: string, { limiter, networkFor }: Ways, sender: Asker) {
  const { account } = sender;
  const network = networkFor(sender);
  const [near, own] = [`${to} ${network}`, `${to} from ${account}`];
  const neighbours = sharesIn(near, limiter);
  const sent = neighbours.get(account) ?? NOTHING;
  const tried = sharesIn(own, limiter).get(account) ?? NOTHING;
  const before = { ...sent, kilobytes: Math.max(sent.kilobytes, tried.kilobytes) };
  const isMuch = (kilobytes: number) => before.kilobytes + kilobytes > FEW_WORDS_KB;
  return {
    isFree(share: Share): boolean {
      const all = sum(before, share);
      const most = limiter.most(LIMIT);
      if (all.kilobytes <= most * SHARE_FOR_ALL) return true;
      const ahead = before.kilobytes + aheadOf(account, all, neighbours);
      if (!isMuch(share.kilobytes)) return ahead < most;
      return ahead + aheadOf(network, all, sharesIn(to, limiter)) < most;
    },

    /** Whether he has filled it by himself. */
    isFilled: () => before.kilobytes >= limiter.most(LIMIT),

    /** What he has a mind to send holds up nobody else. */
    try: (share: Share) => add(own, limiter, account, share),

    count(share: Share): void {
      add(near, limiter, account, share);
      if (isMuch(share.kilobytes)) add(to, limiter, network, share);
    },
  };
}

const isOff = (limiter: Limiter) => limiter.most(LIMIT) === Number.POSITIVE_INFINITY;

const kilobytesOf = (message: object): number => JSON.stringify(message).length / KB;

function nearnessOf({ store }: Pick<Context, "store">, { account }: Asker, to: string): number {
  return hasAnswered(store, account, to) ? NEARNESS.answered : NEARNESS.stranger;
}

/**
 * Whether this may go to a person so soon after the rest. To be asked ahead of the gate, since whoever isn't wanted there
 * mustn't learn it here, and ahead of any change, or the other would never hear of it. So it counts against the sender in
 * any case, and against others once it is sent, by `countSent`.
 */
export function mayFollow(context: Ways, sender: Asker, to: string, message: object): boolean {
  const { limiter } = context;
  if (isOff(limiter)) return true;
  const way = wayTo(to, context, sender);
  const share = {
    kilobytes: Math.max(LEAST_TOLD_KB, kilobytesOf(message)),
    nearness: nearnessOf(context, sender, to),
  };
  const isNext = way.isFree(share);
  if (isNext) way.try(share);
  else limiter.tell(LIMIT);
  return isNext;
}

/** For what is sent to one person. */
export function countSent(context: Ways, sender: Asker, to: string, kilobytes: number): void {
  if (isOff(context.limiter) || to === sender.account) return;
  const nearness = nearnessOf(context, sender, to);
  const share = { kilobytes: Math.max(LEAST_TOLD_KB, kilobytes), nearness };
  wayTo(to, context, sender).count(share);
}

const othersAmong = (people: readonly string[], { account }: Asker) =>
  people.filter((to) => to !== account);

/**
 * The same for all who are told something in a group. Somebody who is flooded mustn't silence his groups: what is written
 * there takes its turn on his line. But a group that is flooded itself has to wait, and so has whoever floods one of its
 * people: phones that are away get all of it when they come back.
 */
export function mayTellAll(
  context: Ways,
  sender: Asker,
  people: readonly string[],
  message: object,
): boolean {
  const { limiter } = context;
  if (isOff(limiter)) return true;
  const kilobytes = kilobytesOf(message);
  const ways = othersAmong(people, sender).map((to) => ({ to, way: wayTo(to, context, sender) }));
  const isFree = ({ to, way }: (typeof ways)[number]) =>
    way.isFree({ kilobytes, nearness: NEARNESS.inGroup }) ||
    way.isFree({ kilobytes, nearness: nearnessOf(context, sender, to) });
  const isNext =
    !ways.some(({ way }) => way.isFilled()) && ways.filter(isFree).length >= ways.length / 2;
  if (!isNext) limiter.tell(LIMIT);
  return isNext;
}

/** What people are sent in a group may be much more than what the sender says, such as the group's description. */
export function countTold(
  context: Ways,
  sender: Asker,
  people: readonly string[],
  message: object,
): void {
  if (isOff(context.limiter)) return;
  const share = { kilobytes: kilobytesOf(message), nearness: NEARNESS.inGroup };
  for (const to of othersAmong(people, sender)) wayTo(to, context, sender).count(share);
}
