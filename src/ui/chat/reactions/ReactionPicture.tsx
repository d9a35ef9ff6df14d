/*
 * Turns the string of a reaction into its translated name and its picture, where the name also
 * serves as the picture's alternative text.
 */
import { type TextKey, translateText } from "@/core/texts";
import { getReaction } from "@/services/menus/reactions";
import { type ReactionKey, reactionKeyOf } from "@/wire/records/reactions";

/**
 * As a Record over ReactionKey it fails to compile if a key lacks its name.
 */
const NAMES: Record<ReactionKey, TextKey> = {
  heart: "REACTION_HEART",
  like: "REACTION_LIKE",
  dislike: "REACTION_DISLIKE",
  laugh: "REACTION_LAUGH",
  sad: "REACTION_SAD",
  smile: "REACTION_SMILE",
  question: "REACTION_QUESTION",
};

export function reactionName(emoji: string): string {
  const key = reactionKeyOf(emoji);
  // Without a key there is no name to look up.
  return key ? translateText(NAMES[key]) : "";
}

/** An unknown reaction leaves its place empty. */
export function ReactionPicture({ emoji, size }: { emoji: string; size: number }) {
  const picture = getReaction(emoji);
  if (!picture) return <span style={{ width: size }} />;
  return (
    <img src={picture} alt={reactionName(emoji)} width={size} height={size} draggable={false} />
  );
}
