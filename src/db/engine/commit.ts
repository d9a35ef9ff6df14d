import type { SqlResult, SqlStatement } from "@/device";

/** Called when the disk is too full for the commit, which is then tried once more. */
export type FreeSpace = () => Promise<void>;
type Run = (
  statements: readonly SqlStatement[],
  freeSpace?: readonly FreeSpace[],
) => Promise<SqlResult[]>;

/** Statements that several operations hand in, to be run as one. */
export interface Commit {
  readonly statements: readonly SqlStatement[];
  /** Settles with the commit, and gives the results of these statements alone. */
  join: Run;
}

let open: Commit | undefined;

export function openCommit(): Commit | undefined {
  return open;
}

/** Keeps a commit open for as long as `start` runs, which is up to its first wait, then runs it. */
export async function gather<Result>(
  start: (commit: Commit) => Promise<Result>,
  run: Run,
): Promise<Result> {
  if (open) return start(open);

  const statements: SqlStatement[] = [];
  const waysToFreeSpace: FreeSpace[] = [];
  let settle: (outcome: Promise<SqlResult[]>) => void = () => {};
  const committed = new Promise<SqlResult[]>((resolve) => {
    settle = resolve;
  });
  open = {
    statements,
    async join(more, freeSpace = []) {
      waysToFreeSpace.push(...freeSpace);
      const end = statements.push(...more);
      return (await committed).slice(end - more.length, end);
    },
  };
  let started: Promise<Result>;
  try {
    started = start(open);
    settle(run(statements, waysToFreeSpace));
  } catch (error) {
    started = Promise.reject(error);
    settle(Promise.reject(error));
  } finally {
    open = undefined;
  }
  // Some operations only log their failure; the commit's own is never hidden.
  return (await Promise.all([started, committed]))[0];
}
