import type { ReactionRow } from "@/db/reactions/reactions";
import { reactionOf } from "@/messaging/chats/reactions";
import type { ReactionMap } from "@/wire/records/message";

export interface Reactor {
  sender: string;
  emoji: string;
  time: string | null;
}

export function reactorsInMap(reactions: ReactionMap): Reactor[] {
  return Object.entries(reactions).flatMap(([emoji, users]) =>
    users.map((sender) => ({ sender, emoji, time: null })),
  );
}

/**
 * The message's own map says who has reacted how. The table knows the times besides, and nothing else: a
 * linked device is given none of its rows, and a restored one those of the last whole backup.
 */
export function reactorsOf(
  rows: readonly Pick<ReactionRow, "sender" | "emoji" | "time">[],
  reactions: ReactionMap,
): Reactor[] {
  const timed = rows.flatMap(({ sender, emoji, time }) =>
    emoji && reactionOf(reactions, sender) === emoji ? { sender, emoji, time } : [],
  );
  const listed = new Set(timed.map(({ sender }) => sender));
  return [...timed, ...reactorsInMap(reactions).filter(({ sender }) => !listed.has(sender))];
}

/** In the order in which each reaction first occurs. */
export function countByReaction(reactors: readonly Reactor[]): [emoji: string, count: number][] {
  const counts = new Map<string, number>();
  for (const { emoji } of reactors) counts.set(emoji, (counts.get(emoji) ?? 0) + 1);
  return [...counts];
}
