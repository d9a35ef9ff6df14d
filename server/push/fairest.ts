/** On each level of the names under which something waits, such as networks and their accounts. */
export interface Named {
  from: readonly string[];
}

/** Of what comes next under each name of a level, what comes next under each name of the one above. */
function nextAt<Waiting extends Named>(
  level: number,
  waiting: readonly Waiting[],
  rankOf: (name: string, one: Waiting, level: number) => number,
): Waiting[] {
  const next = new Map<string, { one: Waiting; rank: number }>();
  for (const one of waiting) {
    const above = one.from[level - 1] ?? "";
    const rank = rankOf(one.from[level] ?? "", one, level);
    if (rank < (next.get(above)?.rank ?? Number.POSITIVE_INFINITY)) next.set(above, { one, rank });
  }
  return [...next.values()].map(({ one }) => one);
}

/** Whoever has the lowest rank on the first level, and whoever has it there on the next. Among equals the first. */
export function fairestOf<Waiting extends Named>(
  waiting: readonly Waiting[],
  rankOf: (name: string, one: Waiting, level: number) => number,
): Waiting | undefined {
  let left = waiting;
  for (let level = (waiting[0]?.from.length ?? 0) - 1; level >= 0; level--) {
    left = nextAt(level, left, rankOf);
  }
  return left[0];
}
