const underWay = new Set<Promise<unknown>>();

/** Marks `work` as something that deletes chats. */
export function asErasure<Result>(work: Promise<Result>): Promise<Result> {
  const ended: Promise<unknown> = Promise.allSettled([work]).then(() => underWay.delete(ended));
  underWay.add(ended);
  return work;
}

/**
 * The server replays missed erasures ahead of its lists, which may bring the same chats back. The
 * merge can't queue behind them in the chat's own order, where messages wait for the merge.
 */
export async function erasuresEnded(): Promise<void> {
  await Promise.all(underWay);
}
