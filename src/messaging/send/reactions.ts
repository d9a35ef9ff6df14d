import { requireCurrentUser } from "@/core/account";
import { dbService } from "@/db";
import { socketService } from "@/transport";
import { membersOfChat } from "@/wire/chatId";
import { EMsgTypes, EScoketEvents } from "@/wire/enums";
import type { FriendProfile } from "@/wire/records/friend";
import { type MessageRecord, messageFrom } from "@/wire/records/message";
import type { ReactionKey } from "@/wire/records/reactions";
import type { WireMessage } from "@/wire/socket/chatConfig";
import { assertSignedIn } from "../friends/store";
import { messagingPorts } from "../ports";
import { storeReaction } from "../receive/reactions/apply";
import { controlMessage } from "./control";
import { controlEnvelope } from "./envelope";
import { getChatPushType, getPushObject, validateConversationToken } from "./push";

function reactionMessage(target: MessageRecord, emoji: ReactionKey | undefined): WireMessage {
  const change = emoji
    ? { messageReactions: JSON.stringify(target.reactions), emoji }
    : { type: "remove" };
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

async function sendToFriend(message: WireMessage, friend: FriendProfile, isSilent: boolean) {
  if (friend.isBlockedByFriend || friend.isBlockedByMe) return;
  const { conversationId, user } = message;
  const { pushToken, syncToken } = await validateConversationToken(conversationId, user);
  assertSignedIn(user);
  socketService.emitSocketEvent(EScoketEvents.chatConfig, {
    ...controlEnvelope(friend.userNumber, message),
    isNotificationEnabled: true,
    pushData: isSilent ? null : getPushObject(message, friend, conversationId),
    pushToken,
    tokenBasePush: true,
    syncPushToken: syncToken,
    pushType: isSilent ? null : getChatPushType(message.type),
  });
}

async function sendToGroup(message: WireMessage, target: MessageRecord, silent: boolean) {
  const { conversationId, user } = message;
  const group = await dbService.getConversationsbyId(conversationId, user);
  const { groups } = messagingPorts;
  if (!group || !groups) throw new Error("The reaction can't be sent to this group");
  const record = messageFrom({ ...message, metaData: { sender: user, receiver: user } });
  const reactedTo = target.isMine ? "" : target.user;
  await groups.emitMessageToServer(record, group, { silent, reactedTo });
}

/**
 * Gives a message my reaction in place of my last one, or without `emoji` takes that back. It is
 * stored first, and what can't be stored isn't sent. A group has no `friend`.
 */
export async function setOwnReaction(
  reactedTo: MessageRecord,
  emoji: ReactionKey | undefined,
  friend?: FriendProfile,
): Promise<void> {
  const me = requireCurrentUser();
  const target = await storeReaction(reactedTo, { user: me, emoji }, me);
  if (!target) return;
  const { conversationId } = target;

  assertSignedIn(me);
  const message = reactionMessage(target, emoji);
  const isSilent = !emoji || target.isMine;
  const listing = emoji
    ? dbService.addOrUpdateReaction({
        conversationId,
        messageId: target.created,
        sender: me,
        receiver: friend?.userNumber,
        emoji,
        messageReactions: target.reactions,
        created: message.created,
        time: message.time,
        reactionFor: me,
      })
    : dbService.deleteReaction(target, me);
  const sending = membersOfChat(conversationId)
    ? friend && sendToFriend(message, friend, isSilent)
    : sendToGroup(message, target, isSilent);
  await Promise.all([listing, sending]);
}
