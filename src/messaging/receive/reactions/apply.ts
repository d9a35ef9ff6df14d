import * as z from "zod/mini";
import { messageEditedChannel } from "@/core/channels";
import { logFailure } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { dbService } from "@/db";
import { unwrapJson } from "@/wire/json";
import type { MessageDraft, ReactionMap } from "@/wire/records/message";
import { checked, idShape } from "@/wire/socket/shapes";
import { setChatLastReactionMessage } from "./preview";

const MAX_EMOJI_LENGTH = 64;

const reactionShape = z.object({
  /** Of the message reacted to. */
  created: idShape,
  emoji: z.optional(z.string().check(z.maxLength(MAX_EMOJI_LENGTH))),
  type: z.optional(z.unknown()),
  messageReactions: z.optional(z.unknown()),
  isChatNotification: z.optional(z.unknown()),
});

export type Reaction = z.output<typeof reactionShape>;

/** A reaction that was taken back has no `emoji`. */
export function reactionFrom(content: unknown): Reaction | null {
  const reaction = checked(reactionShape, unwrapJson(content));
  if (reaction?.type === "remove") return { ...reaction, emoji: undefined };
  return reaction?.emoji ? reaction : null;
}

/** A person stands under one emoji at most. */
export function withReaction(map: ReactionMap, user: string, emoji?: string): ReactionMap {
  const lists = new Map(
    Object.entries(map).map(([key, users]) => [key, users.filter((other) => other !== user)]),
  );
  if (emoji) lists.set(emoji, [...(lists.get(emoji) ?? []), user]);
  return Object.fromEntries([...lists].filter(([, users]) => users.length > 0));
}

/**
 * Applies a reaction, in a group too, and says whether it is to an own message. Null when it can't be
 * read or names no message of its chat.
 */
export async function updateMessageReaction(
  message: MessageDraft & { user: string },
  account?: string,
): Promise<boolean | null> {
  const reaction = reactionFrom(message.content);
  if (!reaction) return null;
  const key = { conversationId: message.conversationId, created: reaction.created };
  const target = await dbService.getMessagebyCreated(key, account);
  if (!target) return null;

  const reactions = withReaction(target.reactions, message.user, reaction.emoji);
  await dbService.updateMessageReactionsByCreated(target, reactions, account);
  if (reaction.emoji)
    emitLocalEvent(messageEditedChannel(target.created), { ...target, reactions });
  if (reaction.isChatNotification) {
    await setChatLastReactionMessage(message, { target, emoji: reaction.emoji }).catch(
      (error: unknown) => logFailure("Showing a reaction in the chat list", error),
    );
  }
  return target.isMine;
}
