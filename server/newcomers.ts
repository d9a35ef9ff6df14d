/** Node takes one connection in each round of its loop, so whoever opened many would shut everybody out who has none yet. */

/** In milliseconds. For so long all work lets them in first. */
const LONGEST_WELCOME = 25;

let newcomers = 0;

/** To be called for each connection that has just been let in: others may wait behind it. */
export function welcome(): void {
  newcomers += 1;
}

/** For one kind of work, which asks in each round whether it has to let others in first. */
export function createPatience(): () => boolean {
  let seen = newcomers;
  let dueAt: number | null = null;
  return function mustWait() {
    dueAt ??= performance.now();
    const isWaiting = newcomers !== seen && performance.now() - dueAt < LONGEST_WELCOME;
    seen = newcomers;
    if (!isWaiting) dueAt = null;
    return isWaiting;
  };
}
