import { dbService } from "@/db";
import { userNumberFrom } from "@/wire/fields";
import { reactionsFrom } from "@/wire/records/message";
import { writtenAt } from "@/wire/time";
import { draftOf } from "../../arrivals/draft";
import type { Incoming, MessageHandler } from "../../arrivals/incoming";
import { amendInTurn } from "../../arrivals/order";
import { announceReaction } from "../announce";
import { type Reaction, reactionFrom, updateMessageReaction } from "./apply";

async function apply(incoming: Incoming, reaction: Reaction): Promise<void> {
  const { message, chatId, account, isOwnCopy, road } = incoming;
  const author = userNumberFrom(message.reactionOnUser) || undefined;
  if (!(await dbService.noteIfLatest(message, reaction.created, account))) {
    if (!isOwnCopy || !author) return;
    const { created, emoji } = reaction;
    const changed = { conversationId: chatId, created, user: author, type: message.type };
    return dbService.noteOvertaken(changed, { at: writtenAt(message), emoji }, account);
  }

  await dbService.addOrUpdateReaction({
    conversationId: chatId,
    messageId: reaction.created,
    sender: message.user,
    receiver: account,
    emoji: reaction.emoji,
    messageReactions: reactionsFrom(reaction.messageReactions),
    created: message.created,
    time: message.time,
    reactionFor: account,
  });
  const draft = { ...draftOf(incoming, message.content), user: message.user };
  const isToOwnMessage = await updateMessageReaction(draft, account, author);
  if (isToOwnMessage && reaction.emoji && !isOwnCopy && road === "live") {
    announceReaction(incoming, draft);
  }
}

export const processIncomingReactionMessage: MessageHandler = async (incoming) => {
  const reaction = reactionFrom(incoming.message.content);
  if (reaction) await amendInTurn(incoming.chatId, () => apply(incoming, reaction));
  return "done";
};
