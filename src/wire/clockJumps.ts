/** More than a clock moves while it is kept right. */
const JUMP_MS = 2000;

/** How far the clock is ahead of a timer that nobody can set. */
const clock = () => Date.now() - performance.now();

/** Tells whether this machine's clock has been set since the last `trust`. A sleep looks the same. */
export function watchForJumps() {
  let trusted = clock();
  return {
    trust(): void {
      trusted = clock();
    },
    hasJumped: () => Math.abs(clock() - trusted) > JUMP_MS,
  };
}
