/** How much of the processor each account has had, and each network: whoever makes up accounts has many. */
import { createCache } from "../../cache";
import type { Limiter } from "../../security/limiter";
import { SECOND } from "../../time";
import type { Connection } from "../line/connections";
import type { Turns } from "./turns";

/** In milliseconds of each commit. Whoever has had more lets all others pass until that is made up for. */
const PER_COMMIT = { account: 20, network: 30 };

/**
 * Of an account's own share: all that it has once the others behind its address have spent that of the address. This is
 * a person's writing, and so little that the hundreds who have spent it have none left, or everybody would wait for them.
 */
const AMONG_MANY = { events: 0.01, workMs: 0.005 };
/** Where fewer are at work than this, each has the more of it, though never more than `MOST_TIMES` as much. */
const MANY = 120;
const MOST_TIMES = 6;
const COUNTED_FOR = 10 * SECOND;
const NETWORKS_KEPT = 10_000;

/** In bytes. Such an event may go to a whole crowd, for which everybody waits. */
const LARGE = 8 * 1024;
/** Under this name, those of all networks count together: whoever has ten would hold everybody up for ten at a time. */
const LARGE_ONES = "large events";

interface Owner extends Pick<Connection, "account" | "address"> {
  line: Pick<Connection["line"], "network">;
}

interface Charged {
  connection: Owner;
  bytes: number;
}

const networksOf = ({ connection: { line }, bytes }: Charged): string[] =>
  bytes > LARGE ? [line.network, LARGE_ONES] : [line.network];

function createDebts(perCommit: number, turns: Pick<Turns, "commits">) {
  const debts = new Map<string, number>();
  let commit = 0;

  function settle(): void {
    const paid = (turns.commits() - commit) * perCommit;
    if (paid === 0) return;
    commit = turns.commits();
    for (const [name, ms] of debts) {
      if (ms > paid) debts.set(name, ms - paid);
      else debts.delete(name);
    }
  }

  return {
    of(name: string): number {
      settle();
      return debts.get(name) ?? 0;
    },
    add(name: string, ms: number): void {
      settle();
      debts.set(name, (debts.get(name) ?? 0) + ms);
    },
  };
}

export function createShares(limiter: Limiter, turns: Pick<Turns, "commits">) {
  const ofAccounts = createDebts(PER_COMMIT.account, turns);
  const ofNetworks = createDebts(PER_COMMIT.network, turns);

  /** The accounts that have lately been served in each network. */
  const atWork = createCache<Set<string>>(NETWORKS_KEPT, { ttl: COUNTED_FOR });

  function noteWork(network: string, account: string): void {
    const accounts = atWork.get(network) ?? new Set();
    if (accounts.size === 0) atWork.set(network, accounts);
    accounts.add(account);
  }

  function partAmongMany(thing: "events" | "workMs", network: string): number {
    const times = MANY / (atWork.get(network)?.size ?? 1);
    return AMONG_MANY[thing] * Math.max(1, Math.min(MOST_TIMES, times));
  }

  function hasLeftOf(thing: "events" | "workMs", { account, line }: Owner, place: string): boolean {
    const isLeft = limiter.hasLeft(`${thing}ByAddress`, place);
    return limiter.hasLeft(thing, account, isLeft ? 1 : partAmongMany(thing, line.network));
  }

  return {
    mayBegin: (owner: Owner): boolean => hasLeftOf("events", owner, owner.address),

    hasLeft: (owner: Owner): boolean => hasLeftOf("workMs", owner, owner.line.network),

    charge(event: Charged, ms: number): void {
      const { account, line } = event.connection;
      noteWork(line.network, account);
      limiter.count("workMs", account, ms);
      limiter.count("workMsByAddress", line.network, ms);
      ofAccounts.add(account, ms);
      for (const network of networksOf(event)) ofNetworks.add(network, ms);
    },

    hasJustWorked: ({ account }: Owner): boolean => ofAccounts.of(account) > 0,

    mustGiveWay: (event: Charged): boolean =>
      ofAccounts.of(event.connection.account) >= PER_COMMIT.account ||
      networksOf(event).some((network) => ofNetworks.of(network) >= PER_COMMIT.network),
  };
}
