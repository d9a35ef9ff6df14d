/** How the bar of a link moves. Between two steps it creeps on, so that it never seems to stand. */

export interface Creep {
  from: number;
  to: number;
  /** How long the bar takes to get there, counted from `since`. */
  ms: number;
  since: number;
}

const MS_PER_POINT = 700 / 0.15;
/** The bar stops short of the next step by this much. */
const GAP = 1.5;

export const AT_START: Creep = { from: 0, to: 0, ms: 0, since: 0 };

export function valueAt({ from, to, ms, since }: Creep, now: number): number {
  const share = ms > 0 ? Math.min((now - since) / ms, 1) : 1;
  return from + (to - from) * share;
}

/** Where the bar goes after `completed` of `total` steps: never back, and on towards the next one. */
export function creepOn(creep: Creep, completed: number, total: number, now: number): Creep {
  if (total <= 0) return creep;
  const reached = (steps: number) => Math.min((steps / total) * 100, 100);
  const from = Math.max(valueAt(creep, now), reached(completed));
  const to = completed >= total ? from : Math.max(from, reached(completed + 1) - GAP);
  return { from, to, ms: Math.round((to - from) * MS_PER_POINT), since: now };
}
