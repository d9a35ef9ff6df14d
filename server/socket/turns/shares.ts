/** How much of the processor each account has had, and each network: whoever makes up accounts has many. */
import type { Limiter } from "../../security/limiter";
import type { Connection } from "../line/connections";
import type { Turns } from "./turns";

/** In milliseconds of each commit. Whoever has had more lets all others pass until that is made up for. */
const PER_COMMIT = { account: 20, network: 30 };
/** Once a network has had its share, what it does counts so many times. It still goes on where nobody else has anything to do. */
const ONCE_SPENT = 3;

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

  const isSpentAt = ({ address, line }: Owner) =>
    !limiter.hasLeft("eventsByAddress", address) ||
    !limiter.hasLeft("workMsByAddress", line.network);

  return {
    charge(event: Charged, ms: number): void {
      const { account, line } = event.connection;
      limiter.count("workMs", account, ms);
      limiter.count("workMsByAddress", line.network, ms);
      ofAccounts.add(account, ms);
      for (const network of networksOf(event)) ofNetworks.add(network, ms);
      if (isSpentAt(event.connection)) ofNetworks.add(line.network, ms * (ONCE_SPENT - 1));
    },

    mustGiveWay: (event: Charged): boolean =>
      ofAccounts.of(event.connection.account) >= PER_COMMIT.account ||
      networksOf(event).some((network) => ofNetworks.of(network) >= PER_COMMIT.network),
  };
}
