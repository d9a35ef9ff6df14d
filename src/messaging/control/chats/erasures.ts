import { delay } from "@/core/async/deadline";

const underWay = new Set<Promise<unknown>>();

/**
 * Marks `work` as something that deletes chats. The mark outlasts it by one turn of the event loop,
 * in which an erasure that is next in the chat's order begins and sets its own.
 */
export function asErasure<Result>(work: Promise<Result>): Promise<Result> {
  const ended: Promise<unknown> = Promise.allSettled([work])
    .then(() => delay(0))
    .then(() => underWay.delete(ended));
  underWay.add(ended);
  return work;
}

/**
 * The server replays missed erasures ahead of its lists, which may bring the same chats back. The
 * merge can't queue behind them in the chat's own order, where messages wait for the merge.
 */
export async function erasuresEnded(): Promise<void> {
  while (underWay.size > 0) await Promise.all(underWay);
}
