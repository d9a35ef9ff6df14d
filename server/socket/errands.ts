/** Long work that nobody waits for, such as clearing up after somebody. Errands take turns with each other. */
import type { Settings } from "../settings";
import type { Steps } from "./steps";
import type { Turns } from "./turns";

interface Errand {
  /** Called once, in its first turn. */
  begin(): Steps;
  steps?: Steps;
  onFailure(error: unknown): void;
}

export function createErrands(turns: Turns, reportFault: Settings["reportFault"]) {
  const waiting: Errand[] = [];
  let isUnderWay = false;

  function goOn(): void {
    const errand = waiting.shift();
    isUnderWay = errand !== undefined;
    if (!errand) return;
    const startedAt = performance.now();
    let isDone = true;
    turns.take({
      work() {
        errand.steps ??= errand.begin();
        isDone = errand.steps.next().done === true;
      },
      onFailure(error) {
        isDone = true;
        errand.onFailure(error);
      },
      onEnd() {
        if (!isDone) waiting.push(errand);
        // All others together have at least as much of the processor.
        setTimeout(goOn, performance.now() - startedAt).unref();
      },
    });
  }

  function run(
    what: string,
    begin: () => Steps,
    onFailure = (error: unknown) => reportFault(what, error),
  ): void {
    waiting.push({ begin, onFailure });
    if (!isUnderWay) goOn();
  }

  return {
    run,

    /** Within a turn: does as much at once as others can wait for. The rest follows once the turn is stored. */
    begin(what: string, steps: Steps): void {
      if (!steps.next().done) turns.afterCommit(() => run(what, () => steps));
    },
  };
}

export type Errands = ReturnType<typeof createErrands>;
