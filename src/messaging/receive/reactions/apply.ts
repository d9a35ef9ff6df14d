import * as z from "zod/mini";
import { messageEditedChannel } from "@/core/channels";
import { tolerate } from "@/core/debugLog";
import { emitLocalEvent } from "@/core/events";
import { unwrapJson } from "@/wire/json";
import type { MessageDraft } from "@/wire/records/message";
import { reactionKeyOf } from "@/wire/records/reactions";
import { checked, idShape } from "@/wire/socket/shapes";
import { storeReaction } from "../../chats/reactions";
import { setChatLastReactionMessage } from "./lastReaction";

const reactionShape = z.object({
  /** Of the message reacted to. */
  created: idShape,
  emoji: z.optional(z.string().check(z.refine((key) => reactionKeyOf(key) !== undefined))),
  type: z.optional(z.unknown()),
  isChatNotification: z.optional(z.unknown()),
});

export type Reaction = z.output<typeof reactionShape>;

/** A reaction that was taken back has no `emoji`. */
export function reactionFrom(content: unknown): Reaction | null {
  const reaction = checked(reactionShape, unwrapJson(content));
  if (reaction?.type === "remove") return { ...reaction, emoji: undefined };
  return reaction?.emoji ? reaction : null;
}

/**
 * Applies a reaction, in a group too, and says whether it is to an own message. Null when it can't be
 * read or names no message of its chat. Two people's messages may have one id, so `author` says whose.
 * To be called in turn.
 */
export async function updateMessageReaction(
  message: MessageDraft & { user: string },
  account?: string,
  author?: string,
): Promise<boolean | null> {
  const reaction = reactionFrom(message.content);
  if (!reaction) return null;
  const { conversationId } = message;
  const key = { conversationId, created: reaction.created, user: author };
  const target = await storeReaction(key, { user: message.user, emoji: reaction.emoji }, account);
  if (!target) return null;

  if (reaction.emoji) emitLocalEvent(messageEditedChannel(target.created), target);
  if (reaction.isChatNotification) {
    const shown = setChatLastReactionMessage(message, { target, emoji: reaction.emoji });
    await tolerate("Showing a reaction in the chat list", shown);
  }
  return target.isMine;
}
