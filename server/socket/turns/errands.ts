/** Long work that nobody waits for, such as clearing up after somebody. Accounts take turns with theirs. */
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
  account: string;
  /** Of one account, errands that are for the same are done one after the other. */
  what: string;
  /** Called once, in its first turn. */
  begin(): Steps;
  steps?: Steps;
  onFailure(error: unknown): void;
}

const pathOf = ({ account, what }: Errand) => [account, what];

export function createErrands(turns: Turns, reportFault: Settings["reportFault"]) {
  const waiting = createWaitingLine<Errand>();
  const owed = createTally();
  const notBegun = new Set<string>();
  let isUnderWay = false;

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
        if (isDone) owed.add(errand.account, -1);
        else waiting.putBack(pathOf(errand), errand);
        // Pauses for as long as it has worked, so that all others get at least as much of the processor.
        setTimeout(goOn, performance.now() - startedAt).unref();
      },
    });
  }

  function add(errand: Errand): void {
    owed.add(errand.account, 1);
    waiting.add(pathOf(errand), errand);
    if (!isUnderWay) goOn();
  }

  return {
    hasMany: (account: string) => owed.of(account) >= MOST_OWED,

    /** An errand that is asked for again before it begins runs once: it goes by what is stored then. */
    run(
      account: string,
      what: string,
      begin: () => Steps,
      onFailure = (error: unknown) => reportFault(what, error),
    ): void {
      const name = `${account} ${what}`;
      if (notBegun.has(name)) return;
      notBegun.add(name);
      add({
        account,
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
    begin(account: string, what: string, steps: Steps): void {
      if (steps.next().done) return;
      const onFailure = (error: unknown) => reportFault(what, error);
      turns.afterCommit(() => add({ account, what, begin: () => steps, onFailure }));
    },
  };
}

export type Errands = ReturnType<typeof createErrands>;
