/** How much of the processor each account has had, and each network: whoever makes up accounts has many. */
import type { Limiter } from "../../security/limiter";
import type { Connection } from "../line/connections";
import type { Turns } from "./turns";

/** In milliseconds of each commit. Whoever has had more lets all others pass until that is made up for. */
const PER_COMMIT = { account: 20, network: 30 };

type Owner = Pick<Connection, "account" | "line">;

function createDebts(perCommit: number, turns: Turns) {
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

export function createShares(limiter: Limiter, turns: Turns) {
  const ofAccounts = createDebts(PER_COMMIT.account, turns);
  const ofNetworks = createDebts(PER_COMMIT.network, turns);

  return {
    hasLeft: ({ account, line }: Owner): boolean =>
      limiter.hasLeft("workMs", account) && limiter.hasLeft("workMsByAddress", line.network),

    charge({ account, line: { network } }: Owner, ms: number): void {
      limiter.count("workMs", account, ms);
      limiter.count("workMsByAddress", network, ms);
      ofAccounts.add(account, ms);
      ofNetworks.add(network, ms);
    },

    hasJustWorked: ({ account }: Owner): boolean => ofAccounts.of(account) > 0,

    mustGiveWay: ({ account, line }: Owner): boolean =>
      ofAccounts.of(account) >= PER_COMMIT.account ||
      ofNetworks.of(line.network) >= PER_COMMIT.network,
  };
}
