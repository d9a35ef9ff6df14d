/*
 * Takes in a reaction, or the taking back of one, for a message that is found by its chat, id and
 * author. `takeInChange` calls `store` with the row that suits. The reaction is recorded by itself
 * first, and then `updateMessageReaction` applies it to the message and says whose that is.
 */
import { dbService } from "@/db";
import { userNumberFrom } from "@/wire/fields";
import { draftOf } from "../../arrivals/draft";
import type { MessageHandler } from "../../arrivals/incoming";
import { withReaction } from "../../chats/reactions";
import { announceReaction } from "../announce";
import { takeInChange } from "../effects/changes";
import { reactionFrom, updateMessageReaction } from "./apply";

export const processIncomingReactionMessage: MessageHandler = async (incoming) => {
  const { message, chatId, account, isOwnCopy, road } = incoming;
  const reaction = reactionFrom(message.content);
  // One that can't be read is finished with, since another try would read the same content.
  if (!reaction) return "done";
  const author = userNumberFrom(message.reactionOnUser) || undefined;
  const { created, emoji } = reaction;
  const key = { conversationId: chatId, created, user: author };
  return takeInChange(incoming, key, {
    brings: { emoji },
    // Nothing is kept of one that was erased.
    suits: ({ isMsgDeleted }) => !isMsgDeleted,
    async store({ reactions }) {
      await dbService.addOrUpdateReaction({
        conversationId: chatId,
        messageId: created,
        sender: message.user,
        receiver: account,
        emoji,
        messageReactions: withReaction(reactions, message.user, emoji),
        created: message.created,
        time: message.time,
        reactionFor: account,
      });
      const draft = { ...draftOf(incoming, message.content), user: message.user };
      const isToOwnMessage = await updateMessageReaction(draft, account, author);
      // One taken back, made on an own device or come in a batch is applied in silence.
      if (isToOwnMessage && emoji && !isOwnCopy && road === "live") {
        announceReaction(incoming, draft);
      }
    },
  });
};
