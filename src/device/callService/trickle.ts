import type { StatsEntry } from "../types";

const LOOKS_EVERY_MS = 5000;
/** Any line needs a moment, and one that has been silent for longer is dead. */
const LOOKS_BEFORE_VERDICT = 2;
const LOOKS_REMEMBERED = 2;

/** Not every browser counts all of them. */
const ARRIVALS = ["requestsReceived", "responsesReceived", "bytesReceived"] as const;

/** What has come from the other phone, counted for each way between the two. */
const arrivalsIn = (entries: readonly StatsEntry[]) =>
  new Map(
    entries
      .filter(({ type }) => type === "candidate-pair")
      .map((way) => [
        way.id,
        ARRIVALS.reduce((sum, counter) => sum + (Number(way[counter]) || 0), 0),
      ]),
  );

/**
 * Two phones that don't get connected although each still hears from the other have a line that is too
 * slow. From a phone that died, or one without a line, nothing comes at all.
 */
export function watchTrickle(stats: () => Promise<StatsEntry[]>) {
  let before = new Map<string, number>();
  let looks = 0;
  let lastHeard = Number.NEGATIVE_INFINITY;

  async function look(): Promise<void> {
    const now = arrivalsIn(await stats().catch(() => []));
    looks++;
    if ([...now].some(([id, arrived]) => arrived > (before.get(id) ?? 0))) lastHeard = looks;
    before = now;
  }

  const timer = setInterval(look, LOOKS_EVERY_MS);
  return {
    isTooSlow: () => looks > LOOKS_BEFORE_VERDICT && looks - lastHeard < LOOKS_REMEMBERED,
    stop: () => clearInterval(timer),
  };
}
