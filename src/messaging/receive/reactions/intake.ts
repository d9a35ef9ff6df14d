import { dbService } from "@/db";
import { userNumberFrom } from "@/wire/fields";
import { draftOf } from "../../arrivals/draft";
import type { Incoming, MessageHandler, Outcome } from "../../arrivals/incoming";
import { amendInTurn } from "../../arrivals/order";
import { withReaction } from "../../chats/reactions";
import { announceReaction } from "../announce";
import { isLatestChange, outcomeIfMissing } from "../effects/changes";
import { type Reaction, reactionFrom, updateMessageReaction } from "./apply";

async function apply(incoming: Incoming, reaction: Reaction): Promise<Outcome> {
  const { message, chatId, account, isOwnCopy, road } = incoming;
  const author = userNumberFrom(message.reactionOnUser) || undefined;
  const { created, emoji } = reaction;
  const key = { conversationId: chatId, created, user: author };
  const ifMissing = outcomeIfMissing(account);
  const target = await dbService.getMessagebyCreated(key, account);
  // What is kept of a message that isn't here shows nowhere, and a friend could fill the phone with it.
  if (!target) return ifMissing;
  // Nor is anything kept of one that was erased.
  if (target.isMsgDeleted) return "done";
  if (!(await isLatestChange(incoming, key, { emoji }))) return "done";

  await dbService.addOrUpdateReaction({
    conversationId: chatId,
    messageId: created,
    sender: message.user,
    receiver: account,
    emoji,
    messageReactions: withReaction(target.reactions, message.user, emoji),
    created: message.created,
    time: message.time,
    reactionFor: account,
  });
  const draft = { ...draftOf(incoming, message.content), user: message.user };
  const isToOwnMessage = await updateMessageReaction(draft, account, author);
  if (isToOwnMessage && emoji && !isOwnCopy && road === "live") {
    announceReaction(incoming, draft);
  }
  return "done";
}

export const processIncomingReactionMessage: MessageHandler = async (incoming) => {
  const reaction = reactionFrom(incoming.message.content);
  return reaction ? amendInTurn(incoming.chatId, () => apply(incoming, reaction)) : "done";
};
