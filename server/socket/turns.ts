import type { Store } from "../store";

/** Keeps a crowded moment from holding the first answers back for long. */
export const TURNS_PER_COMMIT = 256;

export interface Turn {
  work(): void;
  /** Called in place of the turn's effects when nothing of it was stored. */
  onFailure(error: unknown): void;
  /** Either way, once the effects of its commit have run. */
  onEnd?(): void;
}

export interface Turns {
  take(turn: Turn): void;
  /** Within a turn: holds `effect` back until what the turn wrote is on the disk. */
  afterCommit(effect: () => void): void;
  /** Drops what waits. Nothing of it was acknowledged, so the clients will repeat it. */
  stop(): void;
}

/**
 * All work on sockets takes its turn here, in order of arrival. Turns that wait together share one
 * commit, which is what a write costs; each of them still succeeds or fails alone.
 */
export function createTurns(store: Store, report: (error: unknown) => void): Turns {
  const waiting: Turn[] = [];
  let effects: (() => void)[] = [];
  let scheduled: NodeJS.Immediate | undefined;
  let isStopped = false;

  function attempt({ work, onFailure }: Turn): void {
    const before = effects.length;
    try {
      store.transaction(work);
    } catch (error) {
      // A full disk takes the earlier turns with it.
      if (!store.db.isInTransaction()) throw error;
      effects.length = before;
      effects.push(() => onFailure(error));
    }
  }

  function commit(): void {
    const turns = waiting.splice(0, TURNS_PER_COMMIT);
    scheduled = waiting.length > 0 ? setImmediate(commit) : undefined;
    try {
      store.transaction(() => turns.forEach(attempt));
    } catch (error) {
      effects = turns.map((turn) => () => turn.onFailure(error));
    }
    for (const effect of effects.splice(0)) {
      try {
        effect();
      } catch (error) {
        report(error);
      }
    }
    for (const turn of turns) turn.onEnd?.();
  }

  return {
    take(turn) {
      if (isStopped) return;
      waiting.push(turn);
      scheduled ??= setImmediate(commit);
    },
    afterCommit(effect) {
      effects.push(effect);
    },
    stop() {
      isStopped = true;
      clearImmediate(scheduled);
    },
  };
}
