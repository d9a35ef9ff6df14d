import { createPatience } from "../../newcomers";
import type { Settings } from "../../settings";
import type { Store } from "../../store";
import { beginCommit, noteStretch } from "../../stretches";

/** Keep a crowded moment from holding the first answers back for long. */
export const TURNS_PER_COMMIT = 256;
const LONGEST_COMMIT = 50;
/** Of what is patient: whatever comes meanwhile waits for the commit, and for its own. */
const LONGEST_PATIENT = 10;

export interface Turn {
  /** What it is for. */
  what: string;
  /** Nobody waits for it: all others go first. */
  isPatient?: boolean | undefined;
  work(): void;
  /** Called in place of the turn's effects when nothing of it was stored. */
  onFailure(error: unknown): void;
  /** Called after success and failure alike, once the effects of the turn's commit have run. */
  onEnd?(): void;
}

export interface Turns {
  take(turn: Turn): void;
  /** For what nobody waits for: a failure is only reported. */
  run(what: string, work: () => void): void;
  /** How many there have been. */
  commits(): number;
  /** Within a turn: holds `effect` back until what the turn wrote is on the disk. */
  afterCommit(effect: () => void): void;
  /** Drops what waits. Nothing of it was acknowledged, so the clients will repeat it. */
  stop(): void;
}

/**
 * All work on sockets takes its turn here, in order of arrival, but for what is patient. Turns that wait together share
 * one commit, which is what a write costs; each of them still succeeds or fails alone.
 */
export function createTurns(store: Store, reportFault: Settings["reportFault"]): Turns {
  const waiting: Turn[] = [];
  const patient: Turn[] = [];
  let effects: (() => void)[] = [];
  let scheduled: NodeJS.Immediate | undefined;
  let isStopped = false;
  let commits = 0;
  const mustWait = createPatience();

  function attempt({ what, work, onFailure }: Turn): void {
    const before = effects.length;
    const startedAt = performance.now();
    try {
      store.transaction(work);
      noteStretch(what, startedAt);
    } catch (error) {
      // On a full disk the engine has undone the earlier turns as well.
      if (!store.db.isInTransaction()) throw error;
      effects.length = before;
      effects.push(() => onFailure(error));
    }
  }

  /** Gives those that had their turn, and at least one of `next`. */
  function serve(next: readonly Turn[]): readonly Turn[] {
    const startedAt = performance.now();
    let served = 0;
    for (const turn of next) {
      const longest = turn.isPatient ? LONGEST_PATIENT : LONGEST_COMMIT;
      if (served > 0 && performance.now() - startedAt > longest) break;
      attempt(turn);
      served += 1;
    }
    return next.slice(0, served);
  }

  function schedule(): void {
    scheduled ??= setImmediate(function commitOrWait() {
      if (mustWait()) scheduled = setImmediate(commitOrWait);
      else commit();
    });
  }

  /** One of the patient turns comes first each time, so that they have an end too. */
  function nextTurns(): Turn[] {
    const [first, ...others] = patient.slice(0, TURNS_PER_COMMIT);
    const turns = waiting.slice(0, TURNS_PER_COMMIT);
    return first ? [first, ...turns, ...others].slice(0, TURNS_PER_COMMIT) : turns;
  }

  function remove(turns: readonly Turn[]): void {
    const patients = turns.filter(({ isPatient }) => isPatient).length;
    patient.splice(0, patients);
    waiting.splice(0, turns.length - patients);
  }

  function commit(): void {
    const endCommit = beginCommit();
    scheduled = undefined;
    commits += 1;
    let turns: readonly Turn[] = nextTurns();
    try {
      store.transaction(() => {
        turns = serve(turns);
      });
    } catch (error) {
      effects = turns.map((turn) => () => turn.onFailure(error));
    }
    remove(turns);
    if (waiting.length + patient.length > 0) schedule();
    for (const effect of effects.splice(0)) {
      try {
        effect();
      } catch (error) {
        reportFault("Sending to a socket", error);
      }
    }
    for (const turn of turns) turn.onEnd?.();
    endCommit(turns.length);
  }

  function take(turn: Turn): void {
    if (isStopped) return;
    (turn.isPatient ? patient : waiting).push(turn);
    schedule();
  }

  return {
    take,
    run: (what, work) => take({ what, work, onFailure: (error) => reportFault(what, error) }),
    commits: () => commits,
    afterCommit(effect) {
      effects.push(effect);
    },
    stop() {
      isStopped = true;
      clearImmediate(scheduled);
    },
  };
}
