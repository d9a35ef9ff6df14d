import { createPatience } from "../../newcomers";
import { createWorkLine } from "../../security/workLine";
import type { Settings } from "../../settings";
import type { Store } from "../../store";
import { beginCommit, noteStretch } from "../../stretches";

/** Keep a crowded moment from holding the first answers back for long. */
export const TURNS_PER_COMMIT = 256;
const LONGEST_COMMIT = 50;
/** With one more for each turn: a crowd's short ones need few commits, and whoever comes meanwhile waits for few long ones. */
const LONGEST_OF_FEW = 20;
/** Of what is patient: whatever comes meanwhile waits for the commit, and for its own. */
const LONGEST_PATIENT = 10;

export interface Turn {
  /** What it is for. */
  what: string;
  /** Under which it waits, as `security/workLine.ts` has it. Without one it is the server's own. */
  path?: readonly string[];
  /** The same account has just had a turn, and goes right on if this one is short. */
  isNext?: boolean;
  /** Nobody waits for it: all others go first, whatever its path. */
  isPatient?: boolean | undefined;
  work(): void;
  /** Hears how long its work has taken, and then its effects. */
  onTook?(ms: number): void;
  /** Called in place of the turn's effects when nothing of it was stored. */
  onFailure(error: unknown): void;
  /** Called after success and failure alike, once the effects of the turn's commit have run. */
  onEnd?(): void;
}

export interface Turns {
  take(turn: Turn): void;
  /** For what nobody waits for: a failure is only reported. */
  run(what: string, work: () => void): void;
  /** Within a turn: holds `effect` back until what the turn wrote is on the disk. */
  afterCommit(effect: () => void): void;
  /** Drops what waits. Nothing of it was acknowledged, so the clients will repeat it. */
  stop(): void;
}

interface Served {
  turn: Turn;
  /** How long its work has taken, in milliseconds. */
  ms: number;
  effects: (() => void)[];
}

/**
 * All work on sockets takes its turn here (`security/workLine.ts` says who is next), but what is patient lets all else pass.
 * Turns that wait together share one commit, which is what a write costs; each of them still succeeds or fails alone.
 */
export function createTurns(store: Store, reportFault: Settings["reportFault"]): Turns {
  const waiting = createWorkLine<Turn>();
  const patient: Turn[] = [];
  let effects: (() => void)[] = [];
  let scheduled: NodeJS.Immediate | undefined;
  let isStopped = false;
  const mustWait = createPatience();

  function attempt(served: Served): void {
    const { turn } = served;
    const before = effects.length;
    const startedAt = performance.now();
    try {
      store.transaction(turn.work);
      noteStretch(turn.what, startedAt);
    } catch (error) {
      // On a full disk the engine has undone the earlier turns as well.
      if (!store.db.isInTransaction()) throw error;
      effects.length = before;
      effects.push(() => turn.onFailure(error));
    }
    served.ms = performance.now() - startedAt;
    served.effects = effects;
    effects = [];
  }

  function next(turn = waiting.takeFirst() ?? patient.shift()): Served | undefined {
    return turn && { turn, ms: 0, effects: [] };
  }

  /** Adds to `turns`, of which the first has been chosen, as long as there is time. */
  function serve(turns: Served[]): void {
    const startedAt = performance.now();
    for (const served of turns) {
      attempt(served);
      const isBusy = waiting.size() > 0;
      const longest = isBusy
        ? Math.min(LONGEST_COMMIT, LONGEST_OF_FEW + turns.length)
        : LONGEST_PATIENT;
      const hasTime = turns.length < TURNS_PER_COMMIT && performance.now() - startedAt <= longest;
      const another = hasTime || (isBusy && served.turn.isPatient) ? next() : undefined;
      if (another) turns.push(another);
    }
  }

  /** Sending what it has caused is its cost too. */
  function finish({ turn, ms, effects }: Served): void {
    const startedAt = performance.now();
    for (const effect of effects) {
      try {
        effect();
      } catch (error) {
        reportFault("Sending to a socket", error);
      }
    }
    const took = ms + performance.now() - startedAt;
    if (!turn.isPatient) waiting.noteTook(turn.path ?? [], took);
    turn.onTook?.(took);
  }

  function schedule(): void {
    scheduled ??= setImmediate(function commitOrWait() {
      if (mustWait()) scheduled = setImmediate(commitOrWait);
      else commit();
    });
  }

  function commit(): void {
    scheduled = undefined;
    // One of the patient turns comes first each time, so that they have an end too.
    const first = next(patient.shift());
    // What was taken during the last commit may have had its turn there.
    if (!first) return;
    const endCommit = beginCommit();
    const turns = [first];
    try {
      store.transaction(() => serve(turns));
    } catch (error) {
      for (const served of turns) served.effects = [() => served.turn.onFailure(error)];
      effects = [];
    }
    if (waiting.size() + patient.length > 0) schedule();
    for (const served of turns) finish(served);
    for (const { turn } of turns) turn.onEnd?.();
    endCommit(turns.length);
  }

  function take(turn: Turn): void {
    if (isStopped) return;
    if (turn.isPatient) patient.push(turn);
    else waiting.add(turn.path ?? [], turn, turn.isNext);
    schedule();
  }

  return {
    take,
    run: (what, work) => take({ what, work, onFailure: (error) => reportFault(what, error) }),
    afterCommit(effect) {
      effects.push(effect);
    },
    stop() {
      isStopped = true;
      clearImmediate(scheduled);
    },
  };
}
