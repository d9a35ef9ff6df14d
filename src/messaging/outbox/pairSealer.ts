import { isNobody } from "@/api/errors";
import { dbService } from "@/db";
import { partnerInChat } from "@/wire/chatId";
import { EScoketEvents } from "@/wire/enums";
import { hasTrait } from "@/wire/messageTypes";
import type { ConversationRecord } from "@/wire/records/conversation";
import { type FriendRecord, isBlocked } from "@/wire/records/friend";
import { requireKeyedFriend, settleFriend } from "../friends/lookup";
import { controlEnvelope, sealedEnvelope, wireMessageOf } from "./envelope";
import { ensureConversation, getEstablishedConversation } from "./establish";
import { BlockedError, ClosedChatError } from "./handOver";
import type { Recipient, Route, Sealer } from "./sealer";

/** In the note to self, the account itself. */
export function partnerOf({ account, chatId }: Route): string {
  const partner = partnerInChat(chatId, account);
  if (!partner) throw new Error("The account has no partner in this chat");
  return partner;
}

function recipientOf(
  { account }: Route,
  friend: FriendRecord,
  conversation: ConversationRecord | null,
): Recipient {
  const isNote = friend.userNumber === account;
  return {
    publicKey: friend.publicKey,
    fileKey: async () => friend.secretKey,
    seal: async (message, options) => ({
      eventName: EScoketEvents.chatConfig,
      envelope: hasTrait(message.type, "unencrypted")
        ? controlEnvelope(friend.userNumber, wireMessageOf(message, account))
        : await sealedEnvelope(
            message,
            { friend, conversation },
            { ...options, ...(isNote && { isSilent: true }) },
          ),
    }),
  };
}

/** A new phone may have the chat from a backup, and know nothing of a partner who has closed his account. */
async function orClosed<Found>(looking: Promise<Found>): Promise<Found> {
  try {
    return await looking;
  } catch (error) {
    if (isNobody(error)) throw new ClosedChatError("Nobody has this number any more");
    throw error;
  }
}

/** Seals under the key agreed with the friend, once the server knows the chat. */
export const pairSealer: Sealer = {
  async atHand(route) {
    const conversation = await getEstablishedConversation(route.chatId, route.account);
    const to = partnerOf(route);
    if (conversation) await settleFriend(to, route.account);
    const friend = await dbService.getFriendByNumber(to, route.account);
    const isReady = conversation && friend?.secretKey && !isBlocked(friend);
    return isReady ? recipientOf(route, friend, conversation) : null;
  },

  async reach(route, type) {
    const { account } = route;
    const to = partnerOf(route);
    const isPlain = hasTrait(type, "unencrypted");
    const isSealed = to !== account && !isPlain;
    // Whoever changes a message has its chat. To make sure of that takes a line, which he may not have.
    const mayOpenChat = isSealed && !hasTrait(type, "amendment");
    const [conversation] = await orClosed(
      Promise.all([
        mayOpenChat ? ensureConversation(to, account) : null,
        isSealed && settleFriend(to, account),
      ]),
    );
    // An official account has no key, and can be reacted to.
    const known = isPlain ? await dbService.getFriendByNumber(to, account) : null;
    const friend = known ?? (await orClosed(requireKeyedFriend(to, account)));
    if (friend.isBlockedByMe) throw new ClosedChatError("The account has blocked the friend");
    if (friend.isBlockedByFriend) throw new BlockedError("The friend has blocked the account");
    return recipientOf(route, friend, conversation);
  },
};
