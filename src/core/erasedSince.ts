/**
 * A message may take long to be stored. What was begun before an erasure of its chat isn't stored after it. The order of
 * both in this run decides, since the clock may be set in between; a restart ends all that was begun.
 */
import { getUniqueMessageTime } from "./time/clock";

/** In place of a chat. */
export const ALL_CHATS = "";

const erasures: { account: string; chatId: string; upTo: number; notedAt: number }[] = [];

/**
 * Call it before the erasure's first write, without a chat if all of them go. One that was made elsewhere spares what was
 * begun after its stamp.
 */
export function noteErasure(
  account: string,
  chatId = ALL_CHATS,
  upTo = Number.POSITIVE_INFINITY,
): void {
  erasures.push({ account, chatId, upTo, notedAt: getUniqueMessageTime() });
}

/** Call it as a message is begun. The result tells whether its chat has been erased since, or all of them. */
export function watchErasures(account: string, chatId = ALL_CHATS): () => boolean {
  // By the clock of messages: an erasure that is told twice spares what was begun after the first word of it.
  const [before, begunAt] = [erasures.length, getUniqueMessageTime()];
  return () =>
    erasures
      .slice(before)
      .some(
        (erasure) =>
          erasure.account === account &&
          [chatId, ALL_CHATS].includes(erasure.chatId) &&
          erasure.upTo >= begunAt,
      );
}

/** Whether a message was written after all chats of the account were last given up in this run. */
export function isWrittenSince(created: string, account: string): boolean {
  const last = erasures.findLast(
    (erasure) => erasure.account === account && erasure.chatId === ALL_CHATS,
  );
  return last !== undefined && Number(created) > last.notedAt;
}
