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

/** The table knows the times. The message's own map stands in while the table has no row. */
export function reactorsOf(
  rows: readonly Pick<ReactionRow, "sender" | "emoji" | "time">[],
  reactions: ReactionMap,
): Reactor[] {
  if (rows.length === 0) return reactorsInMap(reactions);
  return rows.flatMap(({ sender, emoji, time }) =>
    sender && emoji ? { sender, emoji, time } : [],
  );
}

/** In the order in which each reaction first occurs. */
export function countByReaction(reactors: readonly Reactor[]): [emoji: string, count: number][] {
  const counts = new Map<string, number>();
  for (const { emoji } of reactors) counts.set(emoji, (counts.get(emoji) ?? 0) + 1);
  return [...counts];
}
