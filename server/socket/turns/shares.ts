/** How much of the processor each account has had, and each network: whoever makes up accounts has many. */
import type { Limiter } from "../../security/limiter";
import type { Connection } from "../line/connections";
import type { Turns } from "./turns";

/** In milliseconds of each commit. Whoever has had more lets all others pass until that is made up for. */
const PER_COMMIT = { account: 20, network: 30 };

/**
 * Of an account's own share: all that it has once the others behind its address have spent that of the address. This is
 * a person's writing, and so little that the hundreds who have spent it have none left, or everybody would wait for them.
 */
const AMONG_MANY = { events: 0.01, workMs: 0.005 };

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

  function hasLeftOf(thing: "events" | "workMs", account: string, address: string): boolean {
    const part = limiter.hasLeft(`${thing}ByAddress`, address) ? 1 : AMONG_MANY[thing];
    return limiter.hasLeft(thing, account, part);
  }

  return {
    mayBegin: ({ account, address }: Owner): boolean => hasLeftOf("events", account, address),

    hasLeft: ({ account, line }: Owner): boolean => hasLeftOf("workMs", account, line.network),

    charge(event: Charged, ms: number): void {
      const { account, line } = event.connection;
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
