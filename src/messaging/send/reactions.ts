/*
 * Sets or removes the account's reaction to a message and tells the other readers. The reaction
 * list is worked out from the stored row, written into a message of its own, and sealed for one
 * friend or for a group. Storing and sending are then handed over together to `amend`, which is
 * given the sealed event and a function that starts the database writes.
 */
import { requireCurrentUser } from "@/core/account";
import { dbService } from "@/db";
import { EMsgTypes, EScoketEvents } from "@/wire/enums";
import type { FriendProfile } from "@/wire/records/friend";
import { type MessageRecord, messageFrom } from "@/wire/records/message";
import type { ReactionKey } from "@/wire/records/reactions";
import type { WireMessage } from "@/wire/socket/chatConfig";
import { withReaction } from "../chats/reactions";
import { controlEnvelope } from "../outbox/envelope";
import { getChatPushType, getPushObject, validateConversationToken } from "../outbox/push";
import { sealChange } from "../outbox/queue";
import type { Recipient, Sealed, SealOptions } from "../outbox/sealer";
import { controlMessage } from "../telling/controlMessage";
import { amend } from "./amend";

/**
 * Expects `target` to carry the new reactions already, as they are sent whole beside the emoji.
 * They are turned into JSON twice, once alone and once within the content, so a reader has to
 * parse twice. A removal carries only the type "remove" in their place.
 */
function reactionMessage(target: MessageRecord, emoji: ReactionKey | undefined): WireMessage {
  const change = emoji
    ? { messageReactions: JSON.stringify(target.reactions), emoji }
    : { type: "remove" };
  // Two moments are in play: this `created` names the message reacted to, while the one that
  // `controlMessage` gives belongs to the reaction itself.
  const content = { created: target.created, ...change, isChatNotification: !target.isMine };
  return {
    ...controlMessage({
      type: EMsgTypes.reaction,
      chatId: target.conversationId,
      content: JSON.stringify(content),
    }),
    duration: "0",
    id: String(target.id),
    metaData: "",
    reactionOnUser: target.user,
  };
}

async function sealForFriend(
  message: WireMessage,
  friend: FriendProfile,
  isSilent: boolean,
): Promise<Sealed> {
  const { conversationId, user } = message;
  const { pushToken, syncToken } = await validateConversationToken(conversationId, user);
  // A silent reaction still goes out with both tokens; only `pushData` and `pushType` are null.
  const envelope = {
    ...controlEnvelope(friend.userNumber, message),
    isNotificationEnabled: true,
    pushData: isSilent ? null : getPushObject(message, friend, conversationId),
    pushToken,
    tokenBasePush: true,
    syncPushToken: syncToken,
    pushType: isSilent ? null : getChatPushType(message.type),
  };
  return { eventName: EScoketEvents.chatConfig, envelope };
}

/**
 * Here the reaction is turned into a full record and sealed like one, where a friend gets a
 * control envelope instead.
 */
function sealForGroup(
  message: WireMessage,
  members: Recipient,
  options: SealOptions,
): Promise<Sealed> {
  const { user: account } = message;
  const metaData = { sender: account, receiver: account };
  return members.seal(messageFrom({ ...message, metaData }), options);
}

/**
 * Gives a message my reaction in place of my last one, or removes that if there is no `emoji`. A
 * reaction that can't be stored isn't sent. A group has no `friend`.
 */
export async function setOwnReaction(
  reactedTo: MessageRecord,
  emoji: ReactionKey | undefined,
  friend?: FriendProfile,
): Promise<void> {
  const me = requireCurrentUser();
  await amend(reactedTo, me, async (stored) => {
    // Its author may have erased the message before he heard of the reaction.
    if (emoji && stored.isMsgDeleted) return null;
    // Built on `stored`, not on the row the caller passed in, which may be older and lack
    // reactions that came since.
    const reactions = withReaction(stored.reactions, me, emoji);
    const target = { ...stored, reactions };
    const { conversationId } = target;
    const message = reactionMessage(target, emoji);
    const { created, time } = message;
    // Only a new emoji on somebody else's message notifies: removing one, or reacting to my own
    // message, is silent.
    const isSilent = !emoji || target.isMine;
    const route = { account: me, chatId: conversationId };
    const sealed = await sealChange(route, EMsgTypes.reaction, (readers) =>
      friend
        ? sealForFriend(message, friend, isSilent)
        : sealForGroup(message, readers, { isSilent, reactedTo: target.isMine ? "" : target.user }),
    );
    // A function, so that no write begins before `store` is called, by which time sealing has
    // succeeded. `messageId` is the message reacted to; `created` and `time` are the reaction's
    // own.
    const list = () =>
      emoji
        ? dbService.addOrUpdateReaction({
            conversationId,
            messageId: target.created,
            sender: me,
            receiver: friend?.userNumber,
            emoji,
            messageReactions: reactions,
            created,
            time,
            reactionFor: me,
          })
        : dbService.deleteReaction(target, me);
    // `created` is that of the reaction, the same as in the sealed message and in the stored
    // reaction, so the three agree. If sealing yields nothing to send, `outgoing` is empty too,
    // while `store` is still handed over.
    return {
      type: EMsgTypes.reaction,
      outgoing: sealed && { sealed, created },
      store: () => [dbService.updateMessageReactionsByCreated(stored, reactions, me), list()],
    };
  });
}
