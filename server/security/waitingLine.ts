interface Branch<Task> {
  size: number;
  /** The names under which tasks wait here, in the order of their turns. */
  branches: Map<string, Branch<Task>>;
  tasks: Task[];
}

const emptyBranch = <Task>(): Branch<Task> => ({ size: 0, branches: new Map(), tasks: [] });

function largestIn<Task>({ branches }: Branch<Task>): string | undefined {
  let largest: { key?: string; size: number } = { size: 0 };
  for (const [key, { size }] of branches) {
    // Among equals the one who came last.
    if (size >= largest.size) largest = { key, size };
  }
  return largest.key;
}

/**
 * Each task waits under a path, as of a network, an address in it and an account there. On every level
 * they take turns, so one with much to do holds up nobody beside him, however many names he has below. Of the
 * first names, `choose` may say which is next. It is given them in the order of their turns.
 */
export function createWaitingLine<Task>(choose?: (names: string[]) => string | undefined) {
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
    keyIn: (branch: Branch<Task>) => string | undefined,
    from: (tasks: Task[]) => Task | undefined,
  ): Task | undefined {
    if (branch.size === 0) return undefined;
    branch.size -= 1;
    const key = keyIn(branch);
    const next = key === undefined ? undefined : branch.branches.get(key);
    if (key === undefined || !next) return from(branch.tasks);
    const task = take(next, keyIn, from);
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

  /** The branch that is served goes to the end of the round with what it has left. */
  function nextIn(branch: Branch<Task>): string | undefined {
    const { branches } = branch;
    const [first] = branches.keys();
    const key = choose && branch === root ? choose([...branches.keys()]) : first;
    const next = key === undefined ? undefined : branches.get(key);
    if (key === undefined || !next) return undefined;
    branches.delete(key);
    branches.set(key, next);
    return key;
  }

  return {
    size: () => root.size,
    add: (path: readonly string[], task: Task) => void placeFor(root, path).push(task),
    /** For one that has had a turn and isn't done: it goes on before the others under its path. */
    putBack: (path: readonly string[], task: Task) => void placeFor(root, path).unshift(task),
    remove: (path: readonly string[], task: Task) => removeFrom(root, path, task),
    takeFirst: () => take(root, nextIn, (tasks) => tasks.shift()),
    /** Takes the newest task of whoever has most waiting. */
    takeFromLargest: () => take(root, largestIn, (tasks) => tasks.pop()),
  };
}
