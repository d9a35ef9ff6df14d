import type { ReactionRow } from "@/db/reactions/reactions";
import type { ReactionMap } from "@/wire/records/message";

export interface Reactor {
  sender: string;
  emoji: string;
  time: string | null;
}

export function reactionOf(reactions: ReactionMap, user: string): string | undefined {
  return Object.entries(reactions).find(([, users]) => users.includes(user))?.[0];
}

export function reactorsInMap(reactions: ReactionMap): Reactor[] {
  return Object.entries(reactions).flatMap(([emoji, users]) =>
    users.map((sender) => ({ sender, emoji, time: null })),
  );
}

/**
 * The table knows the times, and who has taken his reaction back. Whoever has no row there is in the
 * message's own map: a linked device is given no more than that.
 */
export function reactorsOf(
  rows: readonly Pick<ReactionRow, "sender" | "emoji" | "time">[],
  reactions: ReactionMap,
): Reactor[] {
  const listed = new Set(rows.map(({ sender }) => sender));
  const inTable = rows.flatMap(({ sender, emoji, time }) =>
    sender && emoji ? { sender, emoji, time } : [],
  );
  return [...inTable, ...reactorsInMap(reactions).filter(({ sender }) => !listed.has(sender))];
}

/** In the order in which each reaction first occurs. */
export function countByReaction(reactors: readonly Reactor[]): [emoji: string, count: number][] {
  const counts = new Map<string, number>();
  for (const { emoji } of reactors) counts.set(emoji, (counts.get(emoji) ?? 0) + 1);
  return [...counts];
}
