/** Long work that nobody waits for, such as clearing up after somebody. Networks take turns, and accounts in each. */
import { networkOf } from "../../security/address";
import type { Asker } from "../../security/lookups";
import { createWaitingLine } from "../../security/waitingLine";
import type { Settings } from "../../settings";
import type { Steps } from "../../steps";
import { createTally } from "../../tally";
import type { Turns } from "./turns";

/**
 * An errand is begun by an event that may cost far less. While an account has more of them than
 * this, its events wait.
 */
const MOST_OWED = 16;

interface Errand {
  /** Who has caused it. */
  from: Asker;
  /** Of one account, errands that are for the same are done one after the other. */
  what: string;
  /** Called once, in its first turn. */
  begin(): Steps;
  steps?: Steps;
  onFailure(error: unknown): void;
}

export function createErrands(turns: Turns, reportFault: Settings["reportFault"]) {
  const waiting = createWaitingLine<Errand>();
  const owed = createTally();
  /** Of each account that has errands. They wait in one place, though its devices may be in several networks. */
  const networks = new Map<string, string>();
  const notBegun = new Set<string>();
  let isUnderWay = false;

  function pathOf({ from: { account, address }, what }: Errand): string[] {
    const network = networks.get(account) ?? networkOf(address);
    networks.set(account, network);
    return [network, account, what];
  }

  function end({ from: { account } }: Errand): void {
    owed.add(account, -1);
    if (owed.of(account) === 0) networks.delete(account);
  }

  function goOn(): void {
    const errand = waiting.takeFirst();
    isUnderWay = errand !== undefined;
    if (!errand) return;
    const startedAt = performance.now();
    let isDone = true;
    turns.take({
      what: errand.what,
      work() {
        errand.steps ??= errand.begin();
        isDone = errand.steps.next().done === true;
      },
      onFailure(error) {
        isDone = true;
        errand.onFailure(error);
      },
      onEnd() {
        if (isDone) end(errand);
        else waiting.putBack(pathOf(errand), errand);
        // Pauses for as long as it has worked, so that all others get at least as much of the processor.
        setTimeout(goOn, performance.now() - startedAt).unref();
      },
    });
  }

  function add(errand: Errand): void {
    owed.add(errand.from.account, 1);
    waiting.add(pathOf(errand), errand);
    if (!isUnderWay) goOn();
  }

  return {
    hasMany: (account: string) => owed.of(account) >= MOST_OWED,

    /** An errand that is asked for again before it begins runs once: it goes by what is stored then. */
    run(
      from: Asker,
      what: string,
      begin: () => Steps,
      onFailure = (error: unknown) => reportFault(what, error),
    ): void {
      const name = `${from.account} ${what}`;
      if (notBegun.has(name)) return;
      notBegun.add(name);
      add({
        from,
        what,
        begin() {
          notBegun.delete(name);
          return begin();
        },
        onFailure(error) {
          notBegun.delete(name);
          onFailure(error);
        },
      });
    },

    /** Within a turn: does as much at once as others can wait for. The rest follows once the turn is stored. */
    begin(from: Asker, what: string, steps: Steps): void {
      if (steps.next().done) return;
      const onFailure = (error: unknown) => reportFault(what, error);
      turns.afterCommit(() => add({ from, what, begin: () => steps, onFailure }));
    },
  };
}

export type Errands = ReturnType<typeof createErrands>;
