import type { ReactionMap } from "./message";

/** In the order in which they are offered. */
export const REACTION_KEYS = [
  "heart",
  "like",
  "dislike",
  "laugh",
  "sad",
  "smile",
  "question",
] as const;
export type ReactionKey = (typeof REACTION_KEYS)[number];

const MEANINGS = new Map<string, ReactionKey>([
  ...REACTION_KEYS.map((key) => [key, key] as const),
  ["love", "heart"],
  ["wow", "smile"],
  ["haha", "laugh"],
  ["angry", "dislike"],
]);

/** What a key from a peer stands for. Four reactions have a second name. */
export function reactionKeyOf(key: string): ReactionKey | undefined {
  return MEANINGS.get(key);
}

/** What one person has chosen for one message. */
export interface Reaction {
  conversationId: string;
  /** `created` of the message reacted to. */
  messageId: string;
  sender: string;
  receiver?: string;
  /** Absent when the sender took his reaction back. */
  emoji?: string;
  /** The message's whole map as the sender saw it afterwards. */
  messageReactions?: ReactionMap;
  created?: string;
  time?: string;
  reactionFor?: string;
}
