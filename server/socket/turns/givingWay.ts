/** Whoever has had his share of a commit waits here. What he has to do goes on in the order of its network. */
import type { Turns } from "./turns";

/** Of each network, in a commit. Those for whom it has no time left wait on, in their places. */
const CHOSEN_AT_ONCE = 16;

interface Waiting {
  /** The lowest goes first. */
  place: number;
  goOn(): void;
}

export function createGivingWay(turns: Pick<Turns, "commits">) {
  const networks = new Map<string, Waiting[]>();
  /** How many of each network go on in the next commit. */
  const chosen = new Map<string, number>();
  let lastCommit = 0;
  let isChoosing = false;

  function choose(): void {
    isChoosing = false;
    if (lastCommit !== turns.commits()) chosen.clear();
    lastCommit = turns.commits();
    for (const [network, waiting] of networks) {
      const before = chosen.get(network) ?? 0;
      waiting.sort((one, other) => one.place - other.place);
      const next = waiting.splice(0, CHOSEN_AT_ONCE - before);
      chosen.set(network, before + next.length);
      for (const { goOn } of next) goOn();
      if (waiting.length === 0) networks.delete(network);
    }
  }

  /** To be called for each turn that has ended: once all of its commit have, the next are chosen. */
  function chooseSoon(): void {
    if (!isChoosing) queueMicrotask(choose);
    isChoosing = true;
  }

  return {
    isAnyoneWaitingIn: (network: string) => networks.has(network),
    chooseSoon,
    add(network: string, place: number, goOn: () => void): void {
      const waiting = networks.get(network) ?? [];
      networks.set(network, waiting);
      waiting.push({ place, goOn });
      chooseSoon();
    },
  };
}
