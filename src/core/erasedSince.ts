/**
 * A message may take long to be stored. What was begun before an erasure of its chat isn't stored after it. The order of
 * both in this run decides, since the clock may be set in between; a restart ends all that was begun. An erasure that
 * fails, as on a full disk, takes nothing.
 */
import { getUniqueMessageTime } from "./time/clock";

/** In place of a chat. */
export const ALL_CHATS = "";

interface Noted {
  account: string;
  chatId: string;
  upTo: number;
  notedAt: number;
  /** Whether it has taken anything. A promise, until that is known. */
  outcome: boolean | Promise<unknown>;
}

const erasures: Noted[] = [];

/**
 * Call it as soon as the erasure has made its first write, before anybody else's turn, without a chat if all of them go.
 * One that was made elsewhere spares what was begun after its stamp. Only a failure of `erasing`, or its false, means that
 * nothing was erased.
 */
export function noteErasure(
  erasing: Promise<unknown>,
  account: string,
  { chatId = ALL_CHATS, upTo = Number.POSITIVE_INFINITY } = {},
): void {
  const notedAt = getUniqueMessageTime();
  const noted: Noted = { account, chatId, upTo, notedAt, outcome: true };
  noted.outcome = erasing
    .catch(() => false)
    .then((result) => {
      noted.outcome = result !== false;
    });
  erasures.push(noted);
}

/** Whether the chat has been erased since. While that is being tried, a promise, after which to ask again. */
export type ErasedSince = () => boolean | Promise<unknown>;

/** Call it as a message is begun. The result tells of its chat, and of all of them. */
export function watchErasures(account: string, chatId = ALL_CHATS): ErasedSince {
  // By the clock of messages: an erasure that is told twice spares what was begun after the first word of it.
  const [before, begunAt] = [erasures.length, getUniqueMessageTime()];
  return () => {
    const outcomes = erasures
      .slice(before)
      .filter(
        (erasure) =>
          erasure.account === account &&
          [chatId, ALL_CHATS].includes(erasure.chatId) &&
          erasure.upTo >= begunAt,
      )
      .map(({ outcome }) => outcome);
    return outcomes.includes(true) || (outcomes.find(Boolean) ?? false);
  };
}

/**
 * Does the next step with a message, unless its chat has been erased. No erasure can come between that answer and what
 * `next` does before its first wait.
 */
export async function unlessErased<Result>(
  isErased: ErasedSince | undefined,
  next: () => Result | Promise<Result>,
): Promise<Result | undefined> {
  let answer = isErased?.() ?? false;
  while (typeof answer !== "boolean") {
    await answer;
    answer = isErased?.() ?? false;
  }
  return answer ? undefined : next();
}

/** For what only follows from that. */
export const hasGone = async (isErased: ErasedSince | undefined): Promise<boolean> =>
  !(await unlessErased(isErased, () => true));

/** Whether a message was written after all chats of the account were last given up in this run. */
export function isWrittenSince(created: string, account: string): boolean {
  const last = erasures.findLast(
    (erasure) => erasure.account === account && erasure.chatId === ALL_CHATS,
  );
  return last !== undefined && Number(created) > last.notedAt;
}

/** For which chats something is just being stored. */
const beingStored = new Set<{ account: string; chatIds: readonly string[] }>();

/** For what takes long to store, as a large file does. Until then its chat may look empty. */
export async function whileStoring<Result>(
  account: string,
  chatIds: readonly string[],
  store: () => Promise<Result>,
): Promise<Result> {
  const begun = { account, chatIds };
  beingStored.add(begun);
  try {
    return await store();
  } finally {
    beingStored.delete(begun);
  }
}

export const isStoringIn = (chatId: string, account: string): boolean =>
  [...beingStored].some((begun) => begun.account === account && begun.chatIds.includes(chatId));
