interface Branch<Task> {
  size: number;
  /** The names under which tasks wait here, in the order of their turns. */
  branches: Map<string, Branch<Task>>;
  tasks: Task[];
}

const emptyBranch = <Task>(): Branch<Task> => ({ size: 0, branches: new Map(), tasks: [] });

function largestIn<Task>(
  { branches }: Branch<Task>,
  sizeOf: (branch: Branch<Task>) => number,
): string | undefined {
  let largest: { key?: string; size: number } = { size: 0 };
  for (const [key, branch] of branches) {
    const size = sizeOf(branch);
    // Among equals the one who came last.
    if (size >= largest.size) largest = { key, size };
  }
  return largest.key;
}

const lowestIn = <Task>({ branches }: Branch<Task>) =>
  String(Math.min(...[...branches.keys()].map(Number)));

const wholeOf = <Task>({ size }: Branch<Task>) => size;
const largestPartOf = <Task>({ branches }: Branch<Task>) =>
  Math.max(...[...branches.values()].map(wholeOf));

/**
 * Each task waits under a path, as of a network, an address in it and an account there. On every level
 * they take turns, so one with much to do holds up nobody beside him, however many names he has below. Where it
 * `isRanked`, the first names are ranks, and the lowest comes first.
 */
export function createWaitingLine<Task>({ isRanked = false } = {}) {
  const root = emptyBranch<Task>();

  function placeFor(branch: Branch<Task>, [key, ...rest]: readonly string[]): Task[] {
    branch.size += 1;
    if (key === undefined) return branch.tasks;
    const next = branch.branches.get(key) ?? emptyBranch<Task>();
    branch.branches.set(key, next);
    return placeFor(next, rest);
  }

  function take(
    branch: Branch<Task>,
    choose: (branch: Branch<Task>) => string | undefined,
    from: (tasks: Task[]) => Task | undefined,
  ): Task | undefined {
    if (branch.size === 0) return undefined;
    branch.size -= 1;
    const key = choose(branch);
    const next = key === undefined ? undefined : branch.branches.get(key);
    if (key === undefined || !next) return from(branch.tasks);
    const task = take(next, choose, from);
    if (next.size === 0) branch.branches.delete(key);
    return task;
  }

  /** False when the task no longer waits there. */
  function removeFrom(
    branch: Branch<Task>,
    [key, ...rest]: readonly string[],
    task: Task,
  ): boolean {
    if (key === undefined) {
      const place = branch.tasks.lastIndexOf(task);
      if (place < 0) return false;
      branch.tasks.splice(place, 1);
    } else {
      const next = branch.branches.get(key);
      if (!next || !removeFrom(next, rest, task)) return false;
      if (next.size === 0) branch.branches.delete(key);
    }
    branch.size -= 1;
    return true;
  }

  /** The branch that was served goes to the end of the round with what it has left. */
  function firstIn({ branches }: Branch<Task>): string | undefined {
    const [first] = branches;
    if (!first) return undefined;
    branches.delete(first[0]);
    branches.set(...first);
    return first[0];
  }

  return {
    size: () => root.size,
    add: (path: readonly string[], task: Task) => void placeFor(root, path).push(task),
    /** For one that has had a turn and isn't done: it goes on before the others under its path. */
    putBack: (path: readonly string[], task: Task) => void placeFor(root, path).unshift(task),
    remove: (path: readonly string[], task: Task) => removeFrom(root, path, task),
    takeFirst: () =>
      take(
        root,
        (branch) => (isRanked && branch === root ? lowestIn : firstIn)(branch),
        (tasks) => tasks.shift(),
      ),
    /** Takes the newest task of whoever has most waiting, in whatever rank. */
    takeFromLargest: () =>
      take(
        root,
        (branch) => largestIn(branch, isRanked && branch === root ? largestPartOf : wholeOf),
        (tasks) => tasks.pop(),
      ),
  };
}
