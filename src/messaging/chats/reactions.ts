import { dbService } from "@/db";
import type { MessageKey, MessageRecord, ReactionMap } from "@/wire/records/message";

export function reactionOf(reactions: ReactionMap, user: string): string | undefined {
  return Object.entries(reactions).find(([, users]) => users.includes(user))?.[0];
}

/** A person stands under one emoji at most. */
export function withReaction(map: ReactionMap, user: string, emoji?: string): ReactionMap {
  const lists = new Map(
    Object.entries(map).map(([key, users]) => [key, users.filter((other) => other !== user)]),
  );
  if (emoji) lists.set(emoji, [...(lists.get(emoji) ?? []), user]);
  return Object.fromEntries([...lists].filter(([, users]) => users.length > 0));
}

/** Changes one person's entry in the stored map, and gives the message as it then is. To be called in turn. */
export async function storeReaction(
  key: MessageKey,
  { user, emoji }: { user: string; emoji: string | undefined },
  account?: string,
): Promise<MessageRecord | null> {
  const stored = await dbService.getMessagebyCreated(key, account);
  if (!stored || (emoji && stored.isMsgDeleted)) return null;
  const reactions = withReaction(stored.reactions, user, emoji);
  await dbService.updateMessageReactionsByCreated(stored, reactions, account);
  return { ...stored, reactions };
}
