import { dbService } from "@/db";
import { userNumberFrom } from "@/wire/fields";
import { reactionsFrom } from "@/wire/records/message";
import { announceReaction } from "../announce";
import { draftOf } from "../content/draft";
import type { MessageHandler } from "../incoming";
import { reactionFrom, updateMessageReaction } from "./apply";

export const processIncomingReactionMessage: MessageHandler = async (incoming) => {
  const { message, chatId, account, isOwnCopy, road } = incoming;
  const reaction = reactionFrom(message.content);
  if (!reaction) return "done";
  if (!(await dbService.noteIfLatestAmendment(message, reaction.created, account))) return "done";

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
  const author = userNumberFrom(message.reactionOnUser) || undefined;
  const isToOwnMessage = await updateMessageReaction(draft, account, author);
  if (isToOwnMessage && reaction.emoji && !isOwnCopy && road === "live") {
    announceReaction(incoming, draft);
  }
  return "done";
};
