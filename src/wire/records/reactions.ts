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
